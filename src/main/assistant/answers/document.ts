// An answer from one PDF. The model gets the chosen pages themselves, and cites them by number.

import * as z from 'zod';
import type { AssistantAnswerRecord } from '#contracts/assistant';
import { Failure } from '#contracts/failures';
import { documentAnswerInstruction } from '#core/prompts/assistant/material-answers';
import { cutText } from '#shared/plain-words';
import { SEOUL_TIME_ZONE, seoulIso } from '#shared/seoul';
import {
  announcementCitations,
  CitationValidationError,
  createSourceRegistry,
  formatAssistantCitations,
  registryEntries,
} from '../citations/index.ts';
import type { AssistantParts } from '../parts.ts';
import {
  type AssistantSource,
  cutPages,
  type EvidencePassage,
  markedPages,
  readStoredPdf,
  selectDocumentPages,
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

const TEXT_BUDGET = 48_000;

const documentAnswerSchema = z.object({
  text: z.string().max(30_000),
  basis: basisSchema,
  announcementIds: announcementIdsSchema,
  pages: z.array(z.int().positive()).max(40).optional(),
});

interface DocumentQuestion extends MaterialQuestion {
  documentId: string;
  source: AssistantSource | undefined;
  /** Reads all pages, because those around the question's hits were not enough. */
  isBroad?: boolean;
}

export async function answerLocalDocument(
  parts: AssistantParts,
  asked: DocumentQuestion,
): Promise<MaterialAnswer> {
  const { source, question, locale, signal, attachment, appData, isBroad } = asked;
  const document = parts.database.find('documents', asked.documentId);
  if (!document || !source) throw new Failure('localFileGone');

  const pdf = await readStoredPdf(parts, document, signal);
  const { pageCount, pages, bytes } = await cutPages(parts, pdf, signal, (count) =>
    selectDocumentPages(source, count, question, attachment && [attachment.page], { isBroad }),
  );
  const bundle = { sourceId: source.id, title: source.title, pages, bytes };
  const pageTexts = (source.pageTexts ?? []).filter(({ page }) => pages.includes(page));
  const excerpt = { ...source, pageTexts, text: markedPages(pageTexts) };

  const caseText = JSON.stringify({
    question,
    currentDocument: { title: document.title },
    canSearchCourse: false,
    now: seoulIso(),
    timeZone: SEOUL_TIME_ZONE,
    history: asked.history,
    selectedPage: attachment?.page,
    originalPages: pages,
    indexedText: cutText(excerpt.text, 0, TEXT_BUDGET),
    appData,
    sourceRegistry: registryEntries(createSourceRegistry(appData)),
  });
  const answer = await writeMaterialAnswer(parts.model, asked, {
    schema: documentAnswerSchema,
    instruction: (repair) => documentAnswerInstruction({ locale, pageCount, repair }),
    content: [{ type: 'text', text: caseText }, pdfPart(bundle)],
    validate: (reply) => documentAssistantAnswer(reply, excerpt, pages, asked),
  });
  return { ...answer, materialEvidence: passagesWithinBudget(excerpt), originalPdfEvidence: [bundle] };
}

function documentAssistantAnswer(
  reply: z.infer<typeof documentAnswerSchema>,
  excerpt: AssistantSource,
  chosenPages: number[],
  { question, appData }: MaterialQuestion,
): AssistantAnswerRecord {
  const { id: sourceId, title, url, pageTexts } = excerpt;
  const records = announcementCitations(reply.announcementIds ?? [], appData, reply.text);
  const pages = [...new Set(reply.pages)].map((page) => {
    if (!chosenPages.includes(page)) {
      throw new CitationValidationError(
        'The answer referenced a PDF page outside its supplied original pages.',
      );
    }
    return {
      sourceId,
      title,
      url,
      page,
      excerpt: pageTexts?.find((item) => item.page === page)?.text || title,
    };
  });
  const citations = [...pages, ...records];
  if (!reply.text.trim()) throw new CitationValidationError('The file answer has no text.');
  if (!citations.length && (reply.basis ?? 'sources') === 'sources') {
    throw new CitationValidationError(
      'The file answer needs a supplied physical page or saved record reference.',
    );
  }
  const bindings = { page: new Map(pages.map((citation) => [String(citation.page), citation])) };
  const supplied = [question, excerpt.text, savedData(appData)];
  return {
    text: formatAssistantCitations(reply.text, citations, bindings, supplied),
    citations,
    lastSyncedAt: null,
  };
}

/** As much of each page as the model got in `indexedText`, so that the reviewer sees no more and no less. */
function passagesWithinBudget({ id: sourceId, title, pageTexts = [] }: AssistantSource): EvidencePassage[] {
  let left = TEXT_BUDGET;
  return pageTexts.flatMap(({ page, text }) => {
    left -= markedPages([{ page, text: '' }]).length;
    const excerpt = cutText(text, 0, Math.max(0, left));
    left -= excerpt.length + 1;
    return excerpt ? { sourceId, title, excerpt, page } : [];
  });
}
