// Who teaches a course, read from a labelled field of its syllabus. When in doubt, the model reads it instead.
import type { AssistantAnswerRecord, AssistantCitation } from '#contracts/assistant';
import type { Row } from '#contracts/tables';
import { type Locale, text } from '#messages/text';
import { singleSpaced } from '#shared/plain-words';
import type { SourceParts } from './parts.ts';
import { documentSource, recordUrl, supersededDocumentIds } from './source.ts';

const MAX_DOCUMENTS = 12;

const fromTheSyllabus = text(
  'From the instructor field in your saved course material.',
  '저장된 강의 자료의 담당 교수 항목을 확인했어요.',
);

const label = String.raw`(?:Instructor|Professor|담당\s*교수|교수명)[ \t]*`;
// From the last line break only: else a text of empty lines takes for ever.
const onItsOwn = String.raw`(?:^|\n[^\S\n]*|[●•▪]\s*)${label}(?:[:：●•▪]|\r?\n)\s*`;
const inARow = String.raw`(?<! ) {2,}${label}[●•▪]\s*`;
const field = new RegExp(String.raw`(?:${onItsOwn}|${inARow})([^\n●•▪]+)`, 'gi');

const nextField = /(?<!\s)\s+(?:Office|E-?mail|Contact|Homepage)\s*:/i;
const koreanNames = /^[가-힣]{2,5}(?:\s*[,/&]\s*[가-힣]{2,5})*$/;
const placeholder =
  /^(?:조교|미정|없음|미배정|담당자|교수|교수님|홈페이지|to be (?:announced|determined|assigned)|staff|not assigned|pending|none|추후\s*(?:공지|안내)|담당\s*미정|미정입니다)$/i;
const sentence =
  /\b(?:see|refer|unknown|TBA|is|are|will|should|teaches|hours|students|contact|visit|check|assistant|details|course)\b/i;
const somebodyElse = /\b(?:guest|visiting|assistant|teaching|ask)\s*$/i;
const syllabusTitle =
  /\b(?:syllabus|introduction|course\s*(?:overview|outline|information))\b|강의계획|수업계획|강의소개|수업소개/i;

const isName = (name: string) =>
  name.length <= 100 &&
  name.split(/\s+/).length <= 10 &&
  /^[\p{L}\p{M}\s().,'’/&-]+$/u.test(name) &&
  /[\p{Lu}\p{Script=Hangul}]/u.test(name) &&
  (/[A-Za-z]/.test(name) || koreanNames.test(name)) &&
  !placeholder.test(name) &&
  !sentence.test(name);

export function labelledInstructors(page: string): { name: string; excerpt: string }[] {
  return [...page.matchAll(field)].flatMap(({ 0: excerpt, 1: value = '', index }) => {
    const name = value.split(nextField, 1)[0]?.trim() ?? '';
    const before = page.slice(Math.max(0, index - 30), index);
    return isName(name) && !somebodyElse.test(before) ? { name, excerpt: excerpt.trim() } : [];
  });
}

export interface CourseProfile {
  courseId: string;
  title: string;
  instructors: { name: string; citation: AssistantCitation }[];
  /** False when a source that might name somebody else could not be read whole. */
  complete: boolean;
}

const instructorsIn = (page: string, source: AssistantCitation) =>
  labelledInstructors(page).map(({ name, excerpt }) => ({ name, citation: { ...source, excerpt } }));

export async function readCourseProfiles(
  parts: SourceParts,
  courses: readonly { id: string; title: string }[],
  signal: AbortSignal,
): Promise<CourseProfile[]> {
  const superseded = supersededDocumentIds(parts.store);
  const profiles: CourseProfile[] = [];
  for (const { id: courseId, title } of courses) {
    const instructors = parts.store
      .sources(courseId)
      .filter(({ kind, available }) => kind === 'syllabus' && available)
      .flatMap((record) =>
        instructorsIn(record.text, {
          sourceId: `syllabus:${record.id}`,
          title: record.title,
          url: recordUrl(record),
        }),
      );
    const documents = parts.database
      .rows('documents', 'WHERE course_id = ? ORDER BY rowid', [courseId])
      .filter((document) => !superseded.has(document.id) && syllabusTitle.test(document.title.normalize()));
    let complete = documents.length <= MAX_DOCUMENTS;
    for (const document of documents.slice(0, MAX_DOCUMENTS)) {
      const read = await readSyllabus(parts, document, signal);
      instructors.push(...read.instructors);
      complete &&= read.complete;
    }
    profiles.push({ courseId, title, instructors, complete });
  }
  return profiles;
}

async function readSyllabus({ textIndex }: SourceParts, document: Row<'documents'>, signal: AbortSignal) {
  const file = await textIndex.read(document, signal).catch(() => signal.throwIfAborted());
  if (!file?.pages) return { instructors: [], complete: false };
  const { id: sourceId, title, url } = documentSource(document);
  return {
    instructors: file.pageTexts.flatMap(({ page, text }) =>
      instructorsIn(text, { sourceId, title, url, page }),
    ),
    complete: file.pageTexts.length === file.pages && file.pageTexts.every(({ text }) => text),
  };
}

/** Undefined unless every course has exactly one instructor. */
export function instructorAnswer(
  profiles: CourseProfile[],
  locale: Locale,
): AssistantAnswerRecord | undefined {
  const found = profiles.flatMap(({ title, instructors, complete }) => {
    const names = new Set(instructors.map(({ name }) => singleSpaced(name).toLowerCase()));
    return complete && names.size === 1 && instructors[0] ? { title, ...instructors[0] } : [];
  });
  if (!found.length || found.length < profiles.length) return undefined;
  const lines = found.map(({ title, name }, index) => `${title}: **${name}** [${index + 1}]`);
  return {
    text: [...lines, fromTheSyllabus({}, { locale })].join('\n\n'),
    citations: found.map(({ citation }) => citation),
    lastSyncedAt: null,
  };
}
