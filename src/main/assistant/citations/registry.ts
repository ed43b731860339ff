// The saved LMS records that an answer may cite: those that the record tools really handed to the model.

import * as z from 'zod';
import type { AssistantCitation } from '#contracts/assistant';
import { replaceLiterals } from '#shared/answer-literals';
import { withReadableDeadlines } from '#shared/deadline-text';
import { cutText } from '#shared/plain-words';
import { appOrigin } from '../../platform/port.ts';
import { CitationValidationError } from './error.ts';
import { singleReferences } from './format.ts';

const EXCERPT_LENGTH = 200;

/** By the id of the record in the LMS store. */
export type SourceRegistry = Map<string, AssistantCitation>;

/** What the tools of a turn returned, by the name of the tool. */
export interface RecordPayloads {
  read_assignments?: unknown;
  read_schedule?: unknown;
  search_announcements?: unknown;
}

const linkedRecord = z.object({
  sourceId: z.string().min(1),
  title: z.string(),
  appUrl: z.string().startsWith('/courses?'),
});

const linkParameter = (appUrl: string, name: string) =>
  URL.canParse(appUrl, appOrigin) ? new URL(appUrl, appOrigin).searchParams.get(name) : null;

const linksToItself = ({ sourceId, appUrl }: z.infer<typeof linkedRecord>) =>
  linkParameter(appUrl, 'source') === sourceId;

const assignmentRecordSchema = linkedRecord.extend({ description: z.string() }).refine(linksToItself);

const announcementTaskEvidenceSchema = linkedRecord
  .extend({ taskPassages: z.array(z.string().min(1)).min(1) })
  .refine((task) => linksToItself(task) && linkParameter(task.appUrl, 'tab') === 'announcements');

const savedAnnouncementSchema = z.object({
  sourceId: z.string(),
  title: z.string(),
  url: z.string(),
  text: z.string(),
});

const member = (payload: unknown, name: string): unknown =>
  payload instanceof Object ? Reflect.get(payload, name) : undefined;

/** Returns an empty list when any of its items is invalid. */
const listed = <Item>(payload: unknown, name: string, item: z.ZodType<Item>): Item[] =>
  z.array(item).safeParse(member(payload, name)).data ?? [];

export function createSourceRegistry(payloads: RecordPayloads = {}): SourceRegistry {
  const registry: SourceRegistry = new Map();
  const add = (id: string, prefix: string, title: string, url: string, text: string) =>
    registry.set(id, {
      sourceId: prefix + id,
      title,
      url,
      excerpt: cutText(withReadableDeadlines(text), 0, EXCERPT_LENGTH),
    });
  const addRecord = ({ sourceId, title, appUrl, description }: z.infer<typeof assignmentRecordSchema>) =>
    add(sourceId, '', title, appOrigin + appUrl, description);

  for (const payload of [payloads.read_assignments, member(payloads.read_schedule, 'assignments')]) {
    for (const task of listed(payload, 'announcementTaskEvidence', announcementTaskEvidenceSchema)) {
      add(
        task.sourceId,
        'announcement:',
        task.title,
        appOrigin + task.appUrl,
        task.taskPassages.join('\n\n'),
      );
    }
    for (const assignment of listed(payload, 'assignments', assignmentRecordSchema)) addRecord(assignment);
  }
  for (const record of listed(payloads.read_schedule, 'eventSourceEvidence', assignmentRecordSchema)) {
    if (!registry.has(record.sourceId)) addRecord(record);
  }
  for (const notice of listed(payloads.search_announcements, 'announcements', savedAnnouncementSchema)) {
    add(notice.sourceId, 'announcement:', notice.title, notice.url, notice.text);
  }
  return registry;
}

/** The registry as a prompt lists it. */
export const registryEntries = (registry: SourceRegistry) =>
  Array.from(registry, ([sourceId, { title }]) => ({ sourceId, title }));

/** The citations of the records that the text refers to, then of those listed beside it. */
export function announcementCitations(
  ids: readonly string[],
  payloads: RecordPayloads | undefined,
  text = '',
): AssistantCitation[] {
  const registry = createSourceRegistry(payloads);
  const prose = replaceLiterals(singleReferences(text), () => ' ');
  const inline = Array.from(prose.matchAll(/\[\[record:([^\][\n]+)\]\]/g), ([, id = '']) => id);
  const citations = [...inline, ...ids].map((id) => {
    const citation = registry.get(id) ?? registry.get(id.replace(/^announcement:/, ''));
    if (citation) return citation;
    throw new CitationValidationError('The answer referenced an announcement outside its supplied sources.');
  });
  return [...new Set(citations)];
}
