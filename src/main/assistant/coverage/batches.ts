// Cuts what has to be read into pieces that one answer and one review can each take in.

import { setImmediate as nextTurn } from 'node:timers/promises';
import { pagesIn } from '#shared/page-ranges';
import { cutText } from '#shared/plain-words';
import { foldLetters, phrasePattern } from '#shared/search';
import {
  type AssistantSource,
  documentIdOf,
  isPicture,
  type OriginalPageBundle,
  printedText,
  type RetrievalHit,
  recordUrl,
  retrieve,
} from '../sources/index.ts';
import { assignedPages } from './assigned-pages.ts';
import type { ExamTopic } from './exam-scope.ts';

const PASSAGE_LENGTH = 1800;
const WHOLE_BATCH = { passages: 96, characters: 42_000, pictures: 12 };
const FOCUSED_BATCH = { passages: 14, characters: Infinity, pictures: 12 };
const TOPICS_PER_BATCH = 4;
const STATEMENT_LENGTH = 4000;

const CUT_OFF = '[Text indexing stopped at size limit.]';

/** A visual passage stands for a page that is read from its picture too, or only from there. */
type Passage = RetrievalHit & { visual?: boolean; textless?: boolean };

export interface CoverageBatch {
  evidence: Passage[];
  /** What its answer must cover: titles, or the topics of an exam. */
  needs: string[];
  /** The sources that its answer must cite. */
  requiredIds: string[];
  /** The topics on which no saved material was found. */
  missing?: string[];
}

export const sourcesOf = (passages: Passage[]) => [
  ...new Map(passages.map(({ source }) => [source.id, source])).values(),
];

export function batchOf(evidence: Passage[]): CoverageBatch {
  const sources = sourcesOf(evidence);
  return { evidence, needs: sources.map(({ title }) => title), requiredIds: sources.map(({ id }) => id) };
}

/** What the lecture itself has on a page. */
const printedOn = ({ pageTexts = [] }: AssistantSource, page?: number) =>
  printedText(pageTexts.find((one) => one.page === page)?.text);

const hasPages = (source: AssistantSource) => documentIdOf(source) !== undefined && Boolean(source.pageCount);

const mustBeSeen = (source: AssistantSource, page?: number) =>
  isPicture(source, page) || printedOn(source, page).includes(CUT_OFF);

/** A search finds nothing in it, so it can only be read whole. */
export const isScan = (source: AssistantSource) =>
  hasPages(source) && !source.pageTexts?.some(({ page }) => !mustBeSeen(source, page));

function pagesOf(source: AssistantSource, anchored: number[]) {
  const { pageCount = 0, pageTexts = [], text } = source;
  if (!hasPages(source))
    return (pageTexts.length ? pageTexts : [{ page: undefined, text }]).map((one) => ({
      ...one,
      textless: false,
      visual: false,
    }));
  return pagesIn({ firstPage: 1, lastPage: pageCount }).map((page) => {
    const own = printedOn(source, page);
    const textless = !own || own.includes(CUT_OFF);
    const text = textless ? `Read original PDF physical page ${page}.` : own;
    return { page, text, textless, visual: mustBeSeen(source, page) || anchored.includes(page) };
  });
}

function wholePassages(source: AssistantSource, anchored: number[] = []): Passage[] {
  return pagesOf(source, anchored).flatMap(({ page, text, ...marks }) =>
    Array.from({ length: Math.ceil(text.length / PASSAGE_LENGTH) }, (_, position) => {
      const excerpt = cutText(text, position * PASSAGE_LENGTH, (position + 1) * PASSAGE_LENGTH);
      return { source, excerpt, page, position, score: 0, ...marks };
    }),
  );
}

const bestPassages = (query: string, sources: AssistantSource[]): Passage[] =>
  retrieve(query, sources).map((hit) => ({
    ...hit,
    visual: hasPages(hit.source) && mustBeSeen(hit.source, hit.page),
  }));

/** The best ones, and at least one for each page: the model sees them all, and may cite any. */
function attachedPassages(focus: string, source: AssistantSource, pages: number[]): Passage[] {
  const best = bestPassages(focus, [source]).map((passage) => ({ ...passage, visual: false }));
  const firstOfPages = pages.flatMap((page) => best.find((passage) => passage.page === page) ?? []);
  return [...new Set([...firstOfPages, ...best.slice(0, 5)])];
}

/** A file may run over several batches, and each of them must cite it. */
export function materialCoverageBatches(
  sources: AssistantSource[],
  focus: string,
  isWhole: boolean,
  anchoredPages = new Map<string, number[]>(),
  attached: OriginalPageBundle[] = [],
): CoverageBatch[] {
  const passages = sources.flatMap((source): Passage[] => {
    const pages = attached.find(({ sourceId }) => sourceId === source.id)?.pages;
    if (pages) return attachedPassages(focus, source, pages);
    if (isWhole || isScan(source)) return wholePassages(source, anchoredPages.get(source.id));
    return bestPassages(focus, [source]).slice(0, 5);
  });
  return cut(passages, isWhole ? WHOLE_BATCH : FOCUSED_BATCH).map(batchOf);
}

function cut(passages: Passage[], limit: typeof WHOLE_BATCH): Passage[][] {
  const batches: { evidence: Passage[]; characters: number; pictures: number }[] = [];
  for (const passage of passages) {
    const { length } = passage.excerpt;
    let batch = batches.at(-1);
    if (
      !batch ||
      batch.evidence.length >= limit.passages ||
      batch.characters + length > limit.characters ||
      (passage.visual && batch.pictures >= limit.pictures)
    ) {
      batch = { evidence: [], characters: 0, pictures: 0 };
      batches.push(batch);
    }
    batch.evidence.push(passage);
    batch.characters += length;
    if (passage.visual) batch.pictures++;
  }
  return batches.map(({ evidence }) => evidence);
}

/** The whole notice, which may also say what the exam leaves out; of a long one, the sentence on the topic. */
const statementOf = ({ source, quote }: ExamTopic): Passage => ({
  source: { ...source, url: recordUrl(source) },
  excerpt: source.text.length <= STATEMENT_LENGTH ? source.text : quote,
  position: 0,
  score: 1,
});

/** The best three passages on a topic, and the pages that it assigns. */
function passagesOn(topic: ExamTopic, sources: AssistantSource[]): Passage[] {
  const assigned = assignedPages(topic, sources);
  const pages = assigned ? wholePassages(assigned.file).filter(({ page }) => assigned.isAssigned(page)) : [];
  const hits = bestPassages(topic.topic, sources).filter(({ score }) => score > 0);
  return [...hits.slice(0, 3), ...pages];
}

const placeOf = ({ source, page, position, excerpt }: Passage) => [source.id, page, position, excerpt].join();

/** Each topic comes with its official statement and the passages on it. */
export async function examCoverageBatches(
  topics: ExamTopic[],
  sources: AssistantSource[],
): Promise<CoverageBatch[]> {
  const found: { topic: string; statement: Passage; hits: Passage[] }[] = [];
  for (const one of topics) {
    await nextTurn(); // each topic is a search of all the files
    const statement = statementOf(one);
    found.push({ topic: one.topic, statement, hits: passagesOn(one, sources) });
  }
  return Array.from({ length: Math.ceil(found.length / TOPICS_PER_BATCH) }).flatMap((_, index) => {
    const group = found.slice(index * TOPICS_PER_BATCH, (index + 1) * TOPICS_PER_BATCH);
    const passages = group.flatMap(({ statement, hits }) => [statement, ...hits]);
    const distinct = [...new Map(passages.map((passage) => [placeOf(passage), passage])).values()];
    const missing = group.filter(({ hits }) => !hits.length).map(({ topic }) => topic);
    return cut(distinct, WHOLE_BATCH).map((evidence) => {
      const places = new Set(evidence.map(placeOf));
      const treated = group.filter(({ statement, hits }) =>
        [statement, ...hits].some((passage) => places.has(placeOf(passage))),
      );
      return { evidence, needs: treated.map(({ topic }) => topic), requiredIds: [], missing };
    });
  });
}

const MAX_PLACES = 24;

/** Whether a topic belongs to an exam shows where it stands in the files that the exam covers. */
export function topicBatch(
  topic: string,
  scope: ExamTopic[],
  sources: AssistantSource[],
): CoverageBatch | undefined {
  const pattern = new RegExp(phrasePattern(topic), 'i');
  const facts = new Set<string>();
  const places = new Map<string, Passage>();
  for (const assigned of scope.flatMap((one) => assignedPages(one, sources) ?? [])) {
    const { file, ranges, isAssigned } = assigned;
    const found = (file.pageTexts ?? []).filter(({ text }) => pattern.test(foldLetters(text)));
    const pages = found.map(({ page }) => `${page}${isAssigned(page) ? '' : ' (not covered)'}`).join(', ');
    const covered =
      ranges.map(({ firstPage, lastPage }) => `${firstPage}-${lastPage}`).join(', ') || 'all pages';
    facts.add(
      `${file.title}: covered ${covered}; “${topic}” stands on ${pages ? `pages ${pages}` : 'no page'}`,
    );
    for (const passage of wholePassages(file)) {
      if (found.some(({ page }) => page === passage.page)) places.set(placeOf(passage), passage);
    }
  }
  if (!places.size) return undefined;
  const statements = [...new Map(scope.map((one) => [one.source.id, statementOf(one)])).values()];
  return {
    evidence: [...statements, ...[...places.values()].slice(0, MAX_PLACES)],
    needs: [`Whether “${topic}” belongs to the exam. ${[...facts].join('. ')}.`],
    requiredIds: [],
  };
}
