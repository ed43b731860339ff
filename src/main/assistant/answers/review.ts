import * as z from 'zod';
import type { AssistantAnswerRecord, AssistantAttachment, AssistantScope } from '#contracts/assistant';
import { reviewInstruction } from '#core/prompts/assistant/review';
import { evidenceToolNames } from '#core/prompts/assistant/tools';
import type { Locale } from '#messages/text';
import { SEOUL_TIME_ZONE, seoulIso } from '#shared/seoul';
import type { MessagePart, Model } from '../../model/index.ts';
import { createSourceRegistry, type RecordPayloads, registryEntries } from '../citations/index.ts';
import type { EvidencePassage, OriginalPageBundle, OriginalPageImage } from '../sources/index.ts';
import { pdfPart } from './material-answer.ts';

export const evidenceToolSchema = z.enum(evidenceToolNames);

const reviewSchema = z.object({
  decision: z.enum(['accept', 'retrieve', 'revise', 'clarify']),
  tools: z.array(evidenceToolSchema).max(8),
  query: z.string().max(1000).optional(),
  correction: z.string().max(1200).optional(),
  clarification: z.string().max(600).optional(),
});

export type Review = z.infer<typeof reviewSchema>;

/** The saved files that a request such as "the last three lectures" was found to mean. */
export interface MaterialSelection {
  criteria: string;
  requestedCount?: number;
  matchedCount: number;
  sources: { sourceId: string; title: string }[];
}

/** All that a draft was written from. */
export interface ReviewContext {
  question: string;
  /** Undefined where it takes a reader to tell the question's language. */
  locale?: Locale;
  scope: AssistantScope;
  history: unknown[];
  needs: string[];
  tools: RecordPayloads;
  passages: EvidencePassage[];
  available: object;
  attempted: unknown[];
  roundsRemaining: number;
  selectedImage?: AssistantAttachment;
  originalPdfs?: OriginalPageBundle[];
  pageImages?: OriginalPageImage[];
  requiredCoverage?: { items: string[]; missing: string[] };
  materialSelection?: MaterialSelection;
}

/** Has a second model call judge a finished answer before the student sees it. */
export async function verifyDraft(
  model: Model,
  context: ReviewContext,
  draft: AssistantAnswerRecord,
  signal: AbortSignal,
): Promise<Review> {
  signal.throwIfAborted();
  const { object } = await model.generateObject({
    schema: reviewSchema,
    telemetryLabel: 'source-verification',
    system: reviewInstruction({
      locale: context.locale,
      hasPageImages: Boolean(context.pageImages?.length),
      hasRequiredCoverage: Boolean(context.requiredCoverage),
      hasMaterialSelection: Boolean(context.materialSelection),
    }),
    messages: [
      { role: 'user', content: [{ type: 'text', text: caseText(context, draft) }, ...attachments(context)] },
    ],
  });
  signal.throwIfAborted();
  return object;
}

function caseText(context: ReviewContext, { text, assistantEvidence, citations }: AssistantAnswerRecord) {
  const registry = createSourceRegistry(context.tools);
  const recordIds = new Map(Array.from(registry, ([id, { sourceId }]) => [sourceId, id]));
  return JSON.stringify({
    now: seoulIso(),
    timeZone: SEOUL_TIME_ZONE,
    ...context,
    pageImages: context.pageImages?.map(({ page, sourceId, annotated }) => ({ page, sourceId, annotated })),
    originalPdfs: context.originalPdfs?.map(({ sourceId, title, pages }) => ({ sourceId, title, pages })),
    selectedImage: context.selectedImage && { page: context.selectedImage.page },
    recordSourceRegistry: registryEntries(registry),
    proposedAnswer: {
      text,
      assistantEvidence,
      // A record's link and excerpt are the app's own; the reviewer would only find fault with them.
      citations: citations.map((citation, index) => {
        const sourceId = recordIds.get(citation.sourceId);
        return { number: index + 1, ...(sourceId ? { sourceId, title: citation.title } : citation) };
      }),
    },
  });
}

function attachments({ pageImages = [], originalPdfs = [], selectedImage }: ReviewContext): MessagePart[] {
  const parts = pageImages.flatMap(({ page, sourceId, image, annotated }): MessagePart[] => {
    const label = `${annotated ? 'Student annotation overlay on' : 'Original'} physical PDF page ${page}`;
    return [
      { type: 'text', text: sourceId ? `${label} from ${sourceId}` : label },
      { type: 'image', image },
    ];
  });
  parts.push(...originalPdfs.map(pdfPart));
  if (selectedImage) parts.push({ type: 'image', image: selectedImage.dataUrl });
  return parts;
}
