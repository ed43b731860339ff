// What the answer from passages and the answer from one PDF have in common.
import * as z from 'zod';
import type { AssistantAnswerRecord, AssistantAttachment } from '#contracts/assistant';
import type { Locale } from '#messages/text';
import { requestContext } from '../../local/request-context.ts';
import type { MessagePart, Model } from '../../model/index.ts';
import { type RecordPayloads, withCitationRepair } from '../citations/index.ts';
import type { EvidencePassage, OriginalPageBundle } from '../sources/index.ts';

/** The payloads of the turn's tools, and what the turn itself tells the model. */
interface AppData extends RecordPayloads {
  /** A further search text, used together with the question. */
  retrievalFocus?: string;
  /** Tells the model that no further search will follow. */
  retrievalComplete?: boolean;
  /** Tells the model that it may still ask to see pages. */
  canShowPages?: boolean;
  materialSelection?: unknown;
  verificationFeedback?: string;
}

export interface MaterialQuestion {
  question: string;
  /** The language of the answer. The question isn't judged again: the caller may have added to it. */
  locale: Locale;
  signal: AbortSignal;
  history?: readonly unknown[];
  attachment?: AssistantAttachment;
  appData?: AppData;
}

/** The answer with its evidence, which the reviewer needs too. */
export interface MaterialAnswer extends AssistantAnswerRecord {
  needsMoreEvidence?: boolean;
  retrievalQuery?: string;
  /** The pages whose pictures it lacks. */
  wantedPages?: { sourceId: string; pages: number[] }[];
  /** The titles of the required files that were read and hold nothing about the question. */
  nothingIn?: string[];
  materialEvidence: EvidencePassage[];
  originalPdfEvidence: OriginalPageBundle[];
}

export const basisSchema = z.enum(['sources', 'app_data', 'general', 'unavailable']).optional();
export const announcementIdsSchema = z.array(z.string()).max(10).optional();

export const pdfPart = ({ bytes }: OriginalPageBundle): MessagePart => ({
  type: 'file',
  mediaType: 'application/pdf',
  data: bytes,
});

/** Leaves out what a model wrote earlier in the turn: an address in those texts may be made up. */
export const savedData = ({
  retrievalFocus,
  canShowPages,
  verificationFeedback,
  materialSelection,
  ...saved
}: AppData = {}) => saved;

interface Task<Reply, Answer> {
  schema: z.ZodType<Reply>;
  instruction(repair?: string): string;
  content: MessagePart[];
  validate(reply: Reply): Answer;
}

/** One call, and a second when the first reply's references are refused. The captured region goes last. */
export function writeMaterialAnswer<Reply, Answer>(
  model: Model,
  { signal, locale, attachment }: MaterialQuestion,
  { schema, instruction, content, validate }: Task<Reply, Answer>,
): Promise<Answer> {
  const region: MessagePart[] = attachment ? [{ type: 'image', image: attachment.dataUrl }] : [];
  async function generate(repair?: string) {
    const { object } = await model.generateObject({
      schema,
      telemetryLabel: 'material-answer',
      system: instruction(repair),
      messages: [{ role: 'user', content: [...content, ...region] }],
    });
    return object;
  }
  const accountId = requestContext.getStore()?.accountId;
  return model.withModel({ signal, locale, accountId }, () => withCitationRepair(generate, validate, signal));
}
