// An answer from numbered passages. The model cites their handles, and so never has to copy a garbled formula.

import * as z from 'zod';
import type { AssistantCitation } from '#contracts/assistant';
import type { DreloCourse } from '#contracts/drelo';
import { Failure } from '#contracts/failures';
import { courseAnswerInstruction } from '#core/prompts/assistant/material-answers';
import { text } from '#messages/text';
import { singleSpaced, withPlainSigns, withWholeWords } from '#shared/plain-words';
import { SEOUL_TIME_ZONE, seoulIso } from '#shared/seoul';
import { quoted } from '../../drelo/index.ts';
import type { MessagePart } from '../../model/index.ts';
import {
  announcementCitations,
  CitationValidationError,
  citedHandles,
  createSourceRegistry,
  formatAssistantCitations,
  outsideEvidence,
  registryEntries,
} from '../citations/index.ts';
import type { AssistantParts } from '../parts.ts';
import {
  type AssistantSource,
  type OriginalPageBundle,
  type OriginalPageImage,
  passageOf,
  type RetrievalHit,
  retrieve,
} from '../sources/index.ts';
import {
  announcementIdsSchema,
  basisSchema,
  type MaterialAnswer,
  type MaterialQuestion,
  pdfPart,
  savedData,
  writeMaterialAnswer,
} from './material-answer.ts';

const MAX_REFERENCES = 20;
const MAX_WANTED_PAGES = 12;
const MAX_LISTED_PICTURES = 40;
const MAX_REFERENCES_OF_BATCH = 120;

const noEvidence = text(
  'I couldn’t find source evidence to verify an answer. Try a more specific question or check the original material.',
  '현재 자료에서 답을 확인할 근거를 찾지 못했어요. 질문을 더 구체적으로 하거나 원문을 확인해 주세요.',
);

const listedCitationSchema = z.object({
  evidenceId: z.string().optional(),
  sourceId: z.string().optional(),
  excerpt: z.string().max(1800).optional(),
  page: z.int().positive().optional(),
});

const answerSchema = z.object({
  basis: basisSchema,
  needsMoreEvidence: z.boolean().default(false),
  retrievalQuery: z.string().max(1000).optional(),
  wantedPages: z
    .array(z.object({ sourceId: z.string(), pages: z.array(z.int().positive()).max(MAX_WANTED_PAGES) }))
    .max(MAX_WANTED_PAGES)
    .optional(),
  text: z.string().max(20_000),
  announcementIds: announcementIdsSchema,
  citations: z.array(listedCitationSchema).max(MAX_REFERENCES).default([]),
  /** Titles of the required coverage. */
  nothingIn: z.array(z.string()).max(MAX_REFERENCES_OF_BATCH).default([]),
});

type Reply = z.infer<typeof answerSchema>;

interface CourseQuestion extends MaterialQuestion {
  course: Pick<DreloCourse, 'title' | 'lastSyncedAt'>;
  sources: readonly AssistantSource[];
  originalPages?: OriginalPageBundle[];
  /** By source id: the pages that say most in their picture, so that the model can ask for them. */
  pictures?: ReadonlyMap<string, number[]>;
  /** Evidence that the caller chose, in place of a search. */
  coverage?: {
    evidence: readonly RetrievalHit[];
    needs: readonly string[];
    pageImages?: OriginalPageImage[];
  };
}

/** By handle: "e1", "e2" and so on. */
type Evidence = ReadonlyMap<string, RetrievalHit>;

export async function answerCourse(
  { model }: Pick<AssistantParts, 'model'>,
  asked: CourseQuestion,
): Promise<MaterialAnswer> {
  const { question, locale, sources, appData, coverage, originalPages = [] } = asked;
  const hits = coverage?.evidence ?? retrieve(`${question} ${appData?.retrievalFocus ?? ''}`, sources);
  if (!hits.length && !appData) {
    throw new Failure('courseWithoutText');
  }
  const evidence: Evidence = new Map(hits.map((hit, index) => [`e${index + 1}`, hit]));
  const answer = await writeMaterialAnswer(model, asked, {
    schema: answerSchema,
    instruction: (repair) => courseAnswerInstruction({ locale, hasAppData: Boolean(appData), repair }),
    content: [
      { type: 'text', text: caseText(asked, evidence) },
      ...originalPages.map(pdfPart),
      ...(coverage?.pageImages ?? []).flatMap(imageParts),
    ],
    validate: (reply) => checkedAnswer(reply, asked, evidence),
  });
  return { ...answer, materialEvidence: hits.map(passageOf), originalPdfEvidence: originalPages };
}

function caseText(asked: CourseQuestion, evidence: Evidence): string {
  const { course, appData, history = [], originalPages = [] } = asked;
  return JSON.stringify({
    course: course.title,
    appData,
    sourceRegistry: registryEntries(createSourceRegistry(appData)),
    conversation: history,
    lastSyncedAt: course.lastSyncedAt,
    question: asked.question,
    requiredCoverage: asked.coverage?.needs,
    now: seoulIso(),
    timeZone: SEOUL_TIME_ZONE,
    originalPdfPages: originalPages.map(({ sourceId, title, pages }) => ({ sourceId, title, pages })),
    sourceIndex: asked.sources.map(({ id, title, available, text }) => ({
      id,
      title,
      available,
      readable: Boolean(text),
      picturePages: asked.pictures?.get(id)?.slice(0, MAX_LISTED_PICTURES),
    })),
    selectedPage: asked.attachment?.page,
    evidence: Array.from(evidence, ([evidenceId, { source, excerpt, page }]) => ({
      evidenceId,
      sourceId: source.id,
      sourceKind: source.kind,
      title: source.title,
      updatedAt: source.updatedAt,
      dueAt: source.dueAt,
      excerpt,
      page,
    })),
  });
}

function imageParts({ sourceId, page, image, annotated }: OriginalPageImage): MessagePart[] {
  const kind = annotated ? 'Student annotation overlay on' : 'Original';
  return [
    { type: 'text', text: `${kind} physical PDF page ${page} from ${sourceId}.` },
    { type: 'image', image },
  ];
}

function checkedAnswer(reply: Reply, asked: CourseQuestion, evidence: Evidence) {
  const { appData, locale, course } = asked;
  const { basis, needsMoreEvidence, retrievalQuery, wantedPages, nothingIn } = reply;
  const bound = bindEvidence(reply, evidence, asked.coverage?.evidence.length ?? 0);
  // Two topics of an exam may bring the same passage under different handles. It is cited once.
  const passages = new Map(Array.from(bound.values(), (citation) => [JSON.stringify(citation), citation]));
  const citations = [
    ...passages.values(),
    ...announcementCitations(reply.announcementIds ?? [], appData, reply.text),
  ];
  const answer = {
    citations,
    lastSyncedAt: course.lastSyncedAt,
    needsMoreEvidence,
    retrievalQuery,
    wantedPages,
    nothingIn,
  };
  const unavailable = { assistantEvidence: 'unavailable' } as const;

  // That a file was read and says nothing about it is an answer, and has no passage to cite.
  const isFinding = nothingIn.length > 0;
  const needsNoSource =
    isFinding ||
    basis === 'general' ||
    basis === 'unavailable' ||
    (basis === 'app_data' && Object.keys(appData ?? {}).length > 0);
  const mayStand = citations.length > 0 || (appData && needsNoSource);
  if (!mayStand || !reply.text.trim()) {
    return { ...answer, ...unavailable, citations: [], text: noEvidence({}, { locale }) };
  }

  const attached = asked.sources.filter(({ id }) =>
    asked.originalPages?.some(({ sourceId }) => sourceId === id),
  );
  const excerpts = Array.from(evidence.values(), ({ excerpt }) => excerpt);
  const supplied = [asked.question, excerpts, savedData(appData), attached.map((source) => source.text)];
  const text = formatAssistantCitations(reply.text, citations, { evidence: bound }, supplied);
  return { ...answer, ...(basis === 'unavailable' && !isFinding && unavailable), text };
}

/** Undefined for a passage that doesn't exist, or lies beyond the end of its file. */
function citationOf(hit: RetrievalHit | undefined): AssistantCitation | undefined {
  if (!hit || (hit.page ?? 0) > (hit.source.pageCount ?? Infinity)) return undefined;
  return { ...passageOf(hit), url: hit.source.url };
}

/** The citations of the reply's own list, then those that only its text names, by handle. */
function bindEvidence(reply: Reply, evidence: Evidence, batchSize: number): Map<string, AssistantCitation> {
  const bound = new Map<string, AssistantCitation>();
  for (const listed of reply.citations) {
    const handle = listed.evidenceId ?? handleOfQuote(listed, evidence);
    const citation = citationOf(evidence.get(handle));
    if (!citation) {
      throw new CitationValidationError(
        'The answer could not be verified against its sources. Try a more specific question.',
      );
    }
    bound.set(handle, listed.evidenceId ? citation : { ...citation, excerpt: listed.excerpt });
  }

  const handles = citedHandles(reply.text);
  const limit = Math.min(MAX_REFERENCES_OF_BATCH, Math.max(MAX_REFERENCES, batchSize));
  if (handles.length > limit)
    throw new CitationValidationError(`Use at most ${limit} supplied evidence references.`);
  for (const handle of handles) {
    const citation = bound.get(handle) ?? citationOf(evidence.get(handle));
    if (!citation) throw outsideEvidence();
    bound.set(handle, citation);
  }
  return bound;
}

const comparable = (text: string) => withWholeWords(singleSpaced(withPlainSigns(text)));

/** Empty when no passage holds the quote. */
function handleOfQuote(
  { sourceId, excerpt = '', page }: Reply['citations'][number],
  evidence: Evidence,
): string {
  const holdsQuote = (hit: RetrievalHit) =>
    hit.source.id === sourceId &&
    (!page || hit.page === page) &&
    comparable(hit.excerpt).includes(comparable(excerpt)) &&
    quoted(hit.source, excerpt);
  return [...evidence].find(([, hit]) => holdsQuote(hit))?.[0] ?? '';
}
