// Chooses files by their titles, and answers from passages with what the demo knows about their pages.
import { semester } from '../../semester.ts';
import type { Asked } from '../index.ts';
import { findByText, inLanguage } from '../lectures.ts';
import { closest, fileName } from './words.ts';

type Language = Asked['language'];

type Catalogue = { id: string; title: string; updatedAt?: string }[];

export const filesByMeaning = (words: string, catalogue: Catalogue) =>
  closest(words, catalogue, ({ title }) => title).map(({ id }) => id);

/** The latest first. A file that the semester doesn't know is one that the student has just added. */
export function latestFiles({ criteria, catalogue }: { criteria: string; catalogue: Catalogue }) {
  const posted = semester.courses.flatMap(({ files }) => files);
  // The posted name is normalized to composed Hangul before it is compared with the title. A title
  // with no posted file counts as day 0, so its place in the order depends on how the other days
  // compare with 0.
  const dayOf = ({ title }: Catalogue[number]) =>
    posted.find(({ name }) => name.normalize().startsWith(fileName(title)))?.posted.day ?? 0;
  const courseOf = ({ title }: Catalogue[number]) => title.split(' / ')[0];
  const lectures = catalogue
    .filter(({ id }) => id.startsWith('document:'))
    .sort((one, other) => dayOf(other) - dayOf(one));
  // Relies on `lectures` being sorted already: the first one found with the same course, the part
  // of the title before " / ", is that course's latest.
  const isLatestOfCourse = (file: Catalogue[number]) =>
    lectures.find((one) => courseOf(one) === courseOf(file)) === file;
  // The phrase "each course" is what planReading writes into its criteria, so the two texts must
  // change together. Each id is wrapped in a list of its own.
  return {
    items: (criteria.includes('each course') ? lectures.filter(isLatestOfCourse) : lectures).map(({ id }) => [
      id,
    ]),
  };
}

interface Passage {
  evidenceId: string;
  sourceId: string;
  sourceKind: string;
  title: string;
  excerpt: string;
  page?: number;
}

interface MaterialInput {
  question: string;
  evidence: Passage[];
  requiredCoverage?: string[];
  appData?: { read_annotations?: object };
}

const phrases = {
  en: {
    about: (page: number, title: string) => `Page ${page} is about “${title}”.`,
    typed: (page: number, words: string) => `On page ${page} you typed “${words}”.`,
    highlighted: (page: number, words: string) => `On page ${page} you highlighted “${words}”.`,
    drawn: (page: number) => `On page ${page} you wrote or marked something by hand.`,
    noMarks: 'I found no notes, highlights or handwriting of yours there.',
    nothing: 'I found nothing about that in your saved lectures.',
  },
  ko: {
    about: (page: number, title: string) => `${page}쪽에서 다루는 내용은 “${title}”이에요.`,
    typed: (page: number, words: string) => `${page}쪽에 “${words}”라고 적었어요.`,
    highlighted: (page: number, words: string) => `${page}쪽에서 “${words}”에 형광펜을 칠했어요.`,
    drawn: (page: number) => `${page}쪽에 손으로 쓰거나 표시한 부분이 있어요.`,
    noMarks: '거기에서는 필기나 형광펜 표시를 찾지 못했어요.',
    nothing: '저장된 강의에서 관련 내용을 찾지 못했어요.',
  },
};

/**
 * Square brackets go because the answers mark their citations with [[…]], and quoted text must not
 * look like one. "[[a]] b" becomes "a b", and the result has at most 160 characters.
 */
export const quotable = (text: string) =>
  text
    .replace(/[[\]\s]+/g, ' ')
    .trim()
    .slice(0, 160);

/**
 * Gives undefined both when no lecture fits the title and when the lecture has no such page; tell
 * then falls back on the excerpt.
 */
function knownPage({ title, page }: Pick<Passage, 'title' | 'page'>, language: Language) {
  const [lecture] = findByText(fileName(title));
  return lecture && inLanguage(lecture, language).pages.find((one) => one.page === page);
}

/**
 * What a page says. If the semester has no such text in the wanted language, a sentence in that language
 * introduces it.
 */
export function tell(
  passage: Pick<Passage, 'title' | 'page' | 'excerpt'>,
  language: Language,
  isBrief = false,
) {
  const known = knownPage(passage, language);
  if (!known) return quotable(passage.excerpt);
  const summary = isBrief ? known.keyPoints[0] : known.summary;
  // True when the presence of Hangul in the summary agrees with the wanted language. A Korean
  // summary for an English answer gives true === false, so the page is introduced with an English
  // sentence instead of its bold title.
  const isInLanguage = /[가-힣]/.test(known.summary) === (language === 'ko');
  return isInLanguage
    ? `**${known.title}** — ${summary}`
    : `${phrases[language].about(known.page, known.title)} ${summary}`;
}

function tellMarks({ page = 1, excerpt }: Passage, language: Language): string {
  const say = phrases[language];
  // Splits only before a line that starts with "Student" or "Saved", so a note with line breaks of
  // its own stays whole; the `s` flag below lets its words span those lines. A part that isn't
  // typed or highlighted is told as drawn.
  const sentences = excerpt.split(/\n(?=Student|Saved)/).map((line) => {
    const [, kind, words = ''] = /^Student (typed|highlighted)[^:]*: (.*)/s.exec(line) ?? [];
    return kind ? say[kind as 'typed' | 'highlighted'](page, quotable(words)) : say.drawn(page);
  });
  return sentences.join(' ');
}

/**
 * Keeps the order of the items. Items whose key is undefined count as equal, so just the first of
 * them remains.
 */
const firstOfEach = <Item>(items: Item[], keyOf: (item: Item) => unknown) =>
  items.filter((item, index) => items.findIndex((one) => keyOf(one) === keyOf(item)) === index);

/** One section for each file. */
function sections(passages: Passage[], linesOf: (own: Passage[]) => string[]): string {
  return firstOfEach(passages, ({ sourceId }) => sourceId)
    .map(({ sourceId, title }) => {
      const lines = linesOf(passages.filter((one) => one.sourceId === sourceId));
      return `### ${quotable(fileName(title))}\n\n${lines.map((line) => `- ${line}`).join('\n')}`;
    })
    .join('\n\n');
}

export function answerFromPassages(input: MaterialInput, language: Language) {
  const { question, requiredCoverage, appData } = input;
  const isMark = ({ excerpt }: Passage) =>
    /^(?:Student (?:typed|highlighted)|Saved annotation)/.test(excerpt);
  // Marks are set apart only when coverage is required, because they then follow the file
  // sections. Otherwise they stay in `evidence` with the other passages.
  const marks = requiredCoverage?.length ? input.evidence.filter(isMark) : [];
  const evidence = input.evidence.filter((one) => !marks.includes(one));
  const cited = (text: string, { evidenceId }: Passage) => `${text} [[evidence:${evidenceId}]]`;
  // Several passages from the same page of a file would repeat the same summary, so the first one
  // stands for the page.
  const pages = firstOfEach(evidence, ({ sourceId, page }) => `${sourceId} ${page}`);
  const files = pages.filter(({ sourceKind }) => sourceKind === 'file');
  const isOneFile = new Set(files.map(({ sourceId }) => sourceId)).size === 1;
  // For a single file every page is told. With more files, each gives the first page of each
  // topic, four at most, and pages the semester doesn't know share one undefined topic. More than
  // 12 pages of a file switch to brief: 13 pages give one key point each, 12 give full summaries.
  const summarise = (own: Passage[]) =>
    (isOneFile ? own : firstOfEach(own, (one) => knownPage(one, language)?.topic).slice(0, 4)).map((one) =>
      cited(tell(one, language, own.length > 12), one),
    );

  let text: string;
  // Annotations read without required coverage mean that the question is about the marks
  // themselves, so all the evidence is told as marks.
  if (appData?.read_annotations && !requiredCoverage?.length)
    text = sections(pages, (own) => own.map((one) => cited(tellMarks(one, language), one)));
  else if (requiredCoverage?.length)
    text = [sections(files, summarise), ...marks.map((one) => cited(tellMarks(one, language), one))].join(
      '\n\n',
    );
  else {
    // Compares the question with the excerpt and with what would be told, so words found in either
    // can match. The two best pages are quoted.
    const best = closest(question, pages, (one) => `${one.excerpt} ${tell(one, language)}`).slice(0, 2);
    text = best.map((one) => cited(tell(one, language), one)).join('\n\n');
  }
  const say = phrases[language];
  // Empty text, from no evidence or no match, becomes "unavailable" here, so the branches above
  // need no case for it.
  return text
    ? { basis: 'sources', text }
    : { basis: 'unavailable', text: appData?.read_annotations ? say.noMarks : say.nothing };
}

interface DocumentInput {
  question: string;
  currentDocument: { title: string };
  originalPages: number[];
}

export function answerFromDocument(
  { question, currentDocument, originalPages }: DocumentInput,
  language: Language,
) {
  // Serves both to rank the pages and to word the answer. The title stands in as the excerpt for a
  // page that the semester doesn't know.
  const tellPage = (page: number) =>
    tell({ ...currentDocument, page, excerpt: currentDocument.title }, language);
  // If no page is close to the question, the first of the original pages is used, and page 1 if
  // there are none.
  const [page = originalPages[0] ?? 1] = closest(question, originalPages, tellPage);
  return { basis: 'sources', text: `${tellPage(page)} [[page:${page}]]`, pages: [page] };
}
