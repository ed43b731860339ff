// Ranks by the words themselves. A full-text index wouldn't find a Korean word with a particle behind it.
import { cutText } from '#shared/plain-words';
import { foldLetters, wordPattern } from '#shared/search';
import { type AssistantSource, type EvidencePassage, markedPages } from './source.ts';

const CHUNK_LENGTH = 1800;
const MAX_HITS = 35;
const MAX_FOCUS_HITS = 10;

/** What an announcement scores without a single matching word. */
export const ANNOUNCEMENT_BONUS = 0.2;

const stopWords = new Set(
  `a an and are as at be been by can could do does for from had has have how if in into is it its me of on or
  our please saved supplied identify that the their them there these they this those to was we were what when
  where which who why will with would you your
  이 그 저 것 거 게 걸 건 수 줘 좀 왜 뭐 뭘 등 및 한 할 될 된 때 중 내 네 나 너 더 잘 안 못 다 또 꼭 몇 두 세 첫
  번 개 쪽 주 설명 무엇 어떻게 어떤 언제 어디 누구 대해 대한`.split(/\s+/),
);

export interface RetrievalHit {
  source: AssistantSource;
  excerpt: string;
  /** Which piece of its page it is, from 0. */
  position: number;
  page?: number;
  score: number;
}

export const passageOf = ({ source, excerpt, page }: RetrievalHit): EvidencePassage => ({
  sourceId: source.id,
  title: source.title,
  excerpt,
  page,
});

export const newestFirst = (one: { updatedAt: string }, other: { updatedAt: string }) =>
  Number(one.updatedAt < other.updatedAt) - Number(one.updatedAt > other.updatedAt);

/** A lecture, week or chapter by its number, in a question or a title: "Lecture_07", "제4강", "3주차". */
const unitMention = /(?<![a-z])(lec|week|ch)(?:ture|apter)?s?[\s._-]*(\d+)|(\d+)\s*(강|주차|장)/gi;
const koreanUnits: Record<string, string> = { 강: 'lec', 주차: 'week', 장: 'ch' };
const unitsIn = (text: string) =>
  Array.from(
    text.normalize().matchAll(unitMention),
    ([, unit = '', number, koreanNumber, koreanUnit = '']) =>
      `${koreanUnits[koreanUnit] ?? unit.toLowerCase()} ${Number(number ?? koreanNumber)}`,
  );

function inFocus(question: string, sources: readonly AssistantSource[]): readonly AssistantSource[] {
  const [unit] = unitsIn(question);
  const named = unit ? sources.filter(({ title }) => unitsIn(title).includes(unit)) : [];
  return named.length ? named : sources;
}

function* chunksOf(source: AssistantSource): Generator<RetrievalHit> {
  const score = source.kind === 'announcement' ? ANNOUNCEMENT_BONUS : 0;
  const pages = source.pageTexts?.length ? source.pageTexts : [{ page: undefined, text: source.text }];
  for (const { page, text } of pages) {
    for (let position = 0; position * CHUNK_LENGTH < text.length; position++) {
      const excerpt = cutText(text, position * CHUNK_LENGTH, (position + 1) * CHUNK_LENGTH);
      yield { source, excerpt, position, page, score };
    }
  }
}

// What a Korean word can end in. Several of a kind follow each other: "스레드들에서는".
const particle =
  '(?:들|님)?(?:에게서?|에서|에|으?로(?:서|써)?|까지|부터|보다|처럼|마다|만큼|대로|하고|한테|와|과|이?랑){0,2}(?:은|는|이|가|을|를|의|도|만|요)?';
const copula =
  '이?(?:란|라는|라고|라면|야|에요|예요|죠)|이(?:지|냐|니|며|고|다)|인(?:가요?|지|데)|일까요?|입니(?:다|까)';
const verb =
  '[해하돼되][줘주세요서야봐도라는고면여기지나게니까]+|[한할된될](?:다|지|가|까|때)?|[합됩]니(?:다|까)|[했됐][다어나니는던을]*';
const ending = new RegExp(`(?<=..)(?:${particle}|${copula}|${verb})$`);

/** "convolution을" is looked for as "convolution", and "deadlocks" as "deadlock", which stand in more texts. */
export const stemOf = (word: string) => word.replace(ending, '').replace(/(?<=[a-z]{3}[a-hj-rtv-z])s$/, '');

/** The words to look for, in the letters of a keyboard. */
export function termsOf(question: string): string[] {
  const folded = foldLetters(question).toLowerCase();
  const words = folded.match(/[\p{L}\p{N}]{2,}|[가-힣]/gu) ?? [];
  const terms = words.flatMap((word) => {
    // "힘이" may be "힘" with a particle, and "길이" is a word.
    const [, syllable] = /^([가-힣])(?:[은는이가을를의과와에랑]|이랑|하고|에서)$/.exec(word) ?? [];
    return syllable ? [word, syllable] : stemOf(word);
  });
  // Their parts alone are too short to look for.
  const names = folded.match(/(?<![\p{L}\p{N}])(?:[\p{L}\p{N}][-/.])+[\p{L}\p{N}](?![\p{L}\p{N}])/gu) ?? [];
  return [...new Set([...terms, ...names])].filter((term) => !stopWords.has(term));
}

/** The shortest must stand as words: "핵" isn't found in "핵심", nor "OS" in "most". */
function patternOf(term: string): string {
  if (/^[가-힣]$/.test(term)) return `(?<![가-힣])${term}(?=(?:${particle})(?![가-힣]))`;
  if (/[-/.]/.test(term)) return `(?<![a-z\\d])${wordPattern(term)}(?![a-z\\d])`;
  return /^[a-z]{2}$/.test(term) ? `(?<![a-z])${term}(?=s?(?![a-z]))` : wordPattern(term);
}

/** Returns the function that tells which of the terms stand in a text. It reads the text once, however many they are. */
export function termFinder(terms: string[]): (text: string, isFolded?: boolean) => string[] {
  if (!terms.length) return () => [];
  // The pattern finds only the longest term at each place. Shorter ones that begin it are added afterwards.
  const longestFirst = terms.toSorted((one, other) => other.length - one.length);
  const anyTerm = new RegExp(longestFirst.map(patternOf).join('|'), 'gi');
  const termsOfMatch = (match: string) => {
    const written = match.toLowerCase().replace(/\s+/g, '');
    const whole = written.replaceAll('-', '');
    return terms.filter(
      (term) => term === written || (term.length > 1 && (written.startsWith(term) || whole.startsWith(term))),
    );
  };
  const known = new Map<string, string[]>();
  return (text, isFolded) => {
    const folded = isFolded ? text : foldLetters(text);
    const matches = new Set<string>();
    for (let match = anyTerm.exec(folded); match; match = anyTerm.exec(folded)) {
      matches.add(match[0]);
      anyTerm.lastIndex = match.index + 1;
    }
    const found: string[] = [];
    for (const match of matches) {
      if (!known.has(match)) known.set(match, termsOfMatch(match));
      found.push(...(known.get(match) ?? []));
    }
    return found;
  };
}

/** The best passages for a question, best first. A word counts for more the fewer passages hold it. */
export function retrieve(question: string, sources: readonly AssistantSource[]): RetrievalHit[] {
  const terms = termsOf(question);
  const termsIn = termFinder(terms);
  const hitsByTerm = new Map(terms.map((term) => [term, new Set<RetrievalHit>()]));

  const chunks: RetrievalHit[] = [];
  for (const source of inFocus(question, sources)) {
    if (!source.available || !source.text) continue;
    const inTitle = termsIn(source.title);
    for (const chunk of chunksOf(source)) {
      chunks.push(chunk);
      for (const term of inTitle.concat(termsIn(chunk.excerpt, source.isFolded)))
        hitsByTerm.get(term)?.add(chunk);
    }
  }
  for (const hits of hitsByTerm.values()) {
    const weight = Math.log(1 + chunks.length / Math.max(1, hits.size));
    for (const hit of hits) hit.score += weight;
  }
  return chunks
    .sort((one, other) => other.score - one.score || newestFirst(one.source, other.source))
    .slice(0, MAX_HITS);
}

const broadQuestion = /\b(?:summarize|summary|overview|entire|whole|all topics|compare)\b|전체|요약|비교/i;

const filler =
  /\b(?:what|which|how|does|the|this|that|these|those|please|explain|about|lecture|page|is|are|can|you|my|and|for|with|from)\b/gi;

/** The best hits of a focused question. A broad one has none. */
export function focusHits(question: string, sources: AssistantSource[]): RetrievalHit[] {
  if (broadQuestion.test(question)) return [];
  return retrieve(question.replace(filler, ' '), sources)
    .filter(({ score }) => score > 0)
    .slice(0, MAX_FOCUS_HITS);
}

/** The sources that have hits, the best first, narrowed to the pages around them. Without a hit, the same list. */
export function searchMaterials(question: string, sources: AssistantSource[]): AssistantSource[] {
  const hits = focusHits(question, sources);
  if (!hits.length) return sources;
  return [...new Set(hits.map(({ source }) => source))].map((source) => {
    const own = hits.filter((hit) => hit.source === source);
    const isNearHit = (page: number) => own.some((hit) => hit.page && Math.abs(hit.page - page) <= 1);
    const pageTexts = source.pageTexts?.filter(({ page }) => isNearHit(page));
    return pageTexts?.length ? { ...source, pageTexts, text: markedPages(pageTexts) } : source;
  });
}
