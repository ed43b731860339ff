// What the student has made in documents, in words, for the question before these are deleted.
import type { LibraryDocumentView } from '#contracts/office';
import { text } from '#messages/text';
import { listConversations } from '../data/conversations.ts';
import { markedDocuments } from '../data/documents.ts';
import { listPastPapersForDocuments } from '../data/past-papers.ts';

const kinds = {
  marks: text('your marks', '필기'),
  summary: text('its summary', '요약'),
  flashcards: text('its flashcards', '플래시카드 묶음'),
  questions: text('its questions', '연습 문제'),
  papers: text('its past papers', '기출 시험지'),
  tutor: text('what you asked the tutor', '튜터와 나눈 대화'),
};
const goesToo = text('This goes too: {work}.', '함께 삭제되는 내용: {work}.');
const andMore = text('and {count} more', '외 {count}개');
const MOST_NAMED = 5;

/** What the library's view of a document doesn't tell. */
async function lookFor(ids: string[]) {
  const [marked, papers, discussed] = await Promise.all([
    markedDocuments(ids),
    listPastPapersForDocuments(ids),
    Promise.all(
      ids.map(async (id) => ((await listConversations({ kind: 'document', id })).length ? id : [])),
    ),
  ]);
  return {
    marked,
    withPapers: new Set(papers.map(({ documentId }) => documentId)),
    discussed: new Set(discussed.flat()),
  };
}
type Found = Awaited<ReturnType<typeof lookFor>>;

function workIn({ id, hasNotes, cardCount, questionCount }: LibraryDocumentView, found: Found) {
  const isThere = {
    marks: found.marked.has(id),
    summary: hasNotes,
    flashcards: cardCount > 0,
    questions: questionCount > 0,
    papers: found.withPapers.has(id),
    tutor: found.discussed.has(id),
  };
  return Object.entries(kinds)
    .flatMap(([kind, name]) => (isThere[kind as keyof typeof kinds] ? name() : []))
    .join(', ');
}

/** Of three equal lectures, only one may have been written on. Empty when no work would be lost. */
export async function describeOwnWork(documents: LibraryDocumentView[]): Promise<string> {
  const found = await lookFor(documents.map(({ id }) => id));
  const works = documents.flatMap((document) => {
    const work = workIn(document, found);
    if (!work) return [];
    return documents.length === 1 ? work : `“${document.title}” (${work})`;
  });
  const named = works.slice(0, MOST_NAMED);
  if (works.length > MOST_NAMED) named.push(andMore({ count: works.length - MOST_NAMED }));
  return works.length > 0 ? goesToo({ work: named.join(', ') }) : '';
}
