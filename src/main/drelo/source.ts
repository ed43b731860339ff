import type { AssignmentSubmission, DreloCourse, DreloSource } from '#contracts/drelo';
import { toStored } from '#contracts/failures';
import type { RemoteRecord } from './client.ts';
import { plainText } from './plain-text.ts';
import { type FileLink, fileLinksIn, hostOf, pageLinksIn, type SiteNames } from './site-links.ts';

export type SourceKind = DreloSource['kind'];

export interface Site {
  origin: string;
  /** Its hosts, as far as they are known. */
  names?: SiteNames;
}

/** Where and when an item was read. */
export interface Reading extends Site {
  course: DreloCourse;
  now: Date;
}

const isRecord = (value: unknown): value is RemoteRecord => typeof value === 'object' && value !== null;

export const recordOf = (value: unknown): RemoteRecord => (isRecord(value) ? value : {});
export const recordsOf = (value: unknown): RemoteRecord[] =>
  Array.isArray(value) ? value.map(recordOf) : [];

/** The first of the values that is a text and not empty. */
export const firstText = (...values: unknown[]): string =>
  values.find((value): value is string => typeof value === 'string' && value !== '') ?? '';

const remoteIdOf = (course: DreloCourse, item: RemoteRecord) =>
  String(item.id ?? item.page_id ?? course.remoteId);

export const sourceIdOf = (course: DreloCourse, kind: SourceKind, item: RemoteRecord) =>
  `${course.id}:${kind}:${remoteIdOf(course, item)}`;

/** An item of the site as Mivex keeps it. */
export function sourceOf(
  reading: Reading,
  kind: SourceKind,
  item: RemoteRecord,
  stored?: DreloSource,
): DreloSource {
  const { course, origin, now } = reading;
  const remoteId = remoteIdOf(course, item);
  const ownUrl = firstText(item.html_url);
  const dueAt = firstText(item.due_at) || null;
  const available = isAvailable(kind, item);
  const hasBody = kind !== 'file' && bodyOf(item) !== undefined && (available || !stored);
  const body = hasBody ? plainText(bodyOf(item), origin) : bodyIn(stored);
  const { size } = item;
  const updatedAt = firstText(
    // The date of the text that is kept: once the page is open again, it shows whether there is a newer one.
    kind === 'page' && !hasBody && stored?.linkedFileIds && stored.updatedAt,
    item.updated_at,
    item.posted_at,
    item.created_at,
    stored?.updatedAt,
    now.toISOString(),
  );
  return {
    id: sourceIdOf(course, kind, item),
    courseId: course.id,
    remoteId,
    kind,
    title: firstText(item.title, item.display_name, item.name, kind === 'syllabus' ? 'Syllabus' : kind),
    url: ownUrl.startsWith(`${origin}/`)
      ? ownUrl
      : `${origin}/courses/${course.remoteId}/${pathOf(kind, remoteId, item)}`,
    text: kind === 'assignment' ? body + deadlineLine(dueAt) : body,
    updatedAt,
    ...(kind === 'file' && {
      // A lecture that is replaced keeps its place in the library.
      fileDate:
        (stored?.replacedIds && stored.fileDate) ||
        isoTime(item.created_at) ||
        stored?.fileDate ||
        isoTime(item.modified_at) ||
        isoTime(item.updated_at),
      ...(stored?.replacedIds && { replacedIds: stored.replacedIds }),
      ...(typeof item.opensFrom === 'string' && { opensFrom: item.opensFrom }),
    }),
    dueAt,
    available,
    ...(kind === 'assignment' && {
      dueSet: dueSetOf({ dueAt, updatedAt }, firstText(item.created_at), now, stored),
      submission: submissionOf(item, now),
      attachmentFileIds: hasBody ? attachedFileIds(item, reading) : (stored?.attachmentFileIds ?? []),
    }),
    ...linkedFilesOf(kind, hasBody ? attachedFileIds(item, reading) : stored?.linkedFileIds),
    mime: firstText(item['content-type'], item.content_type),
    ...(typeof size === 'number' && Number.isSafeInteger(size) && size >= 0 && { sizeBytes: size }),
    versions: stored?.versions ?? [],
    ...toStored(),
  };
}

/** Of a page, none is news too: its text has been read. */
const linkedFilesOf = (kind: SourceKind, linkedFileIds: string[] | undefined) =>
  (kind === 'page' || (kind !== 'assignment' && linkedFileIds?.length)) && { linkedFileIds };

/** Any edit renews the time of an assignment, so its date is dated by when another one was last seen. */
function dueSetOf(
  { dueAt, updatedAt }: Pick<DreloSource, 'dueAt' | 'updatedAt'>,
  createdAt: string,
  now: Date,
  stored?: DreloSource,
): DreloSource['dueSet'] {
  if (stored?.dueAt === dueAt) return stored.dueSet ?? { after: '', by: stored.updatedAt };
  const after = stored ? (stored.submission?.checkedAt ?? stored.updatedAt) : createdAt;
  return { after, by: Date.parse(updatedAt) < Date.parse(after) ? now.toISOString() : updatedAt };
}

/** Undefined when the site holds it back, as it does while an item is locked. */
export const bodyOf = (item: RemoteRecord) =>
  item.message ?? item.description ?? item.body ?? item.syllabus_body ?? undefined;

const deadlineLine = (dueAt: string | null) => (dueAt ? `\n\nDrelo assignment due_at: ${dueAt}` : '');

function bodyIn(stored?: DreloSource): string {
  if (!stored) return '';
  const deadline = deadlineLine(stored.kind === 'assignment' ? stored.dueAt : null);
  return stored.text.endsWith(deadline) ? stored.text.slice(0, -deadline.length || undefined) : stored.text;
}

/** An attribute may hold a ">". What is never closed ends with the text, so that the search goes over it once. */
const images = /<img\b(?:[^>"']+|"[^"]*"|'[^']*')*/gi;

/** Behind a proxy, the site may call itself by another name than the student does. */
const namesOf = ({ origin, names = new Set() }: Site, item: RemoteRecord): SiteNames =>
  new Set([...names, hostOf(origin), hostOf(firstText(item.html_url, origin))]);

/** The files that an item links to or carries. A picture is part of the text, and no file to study. */
export function attachedFiles(item: RemoteRecord, site: Site): FileLink[] {
  const links = fileLinksIn(firstText(bodyOf(item)).replace(images, ''), namesOf(site, item));
  const carried = recordsOf(item.attachments).filter(({ id }) => typeof id === 'number');
  return [...links, ...carried.map(({ id }) => ({ id: String(id), location: undefined }))];
}

const attachedFileIds = (item: RemoteRecord, site: Site) => attachedFiles(item, site).map(({ id }) => id);

/** The files that it shows as pictures. */
export const picturedFileIds = (item: RemoteRecord, site: Site): string[] =>
  fileLinksIn((firstText(bodyOf(item)).match(images) ?? []).join(''), namesOf(site, item)).map(
    ({ id }) => id,
  );

/** The other pages of the course that an item links to. */
export const linkedPages = (item: RemoteRecord, site: Site, { remoteId }: DreloCourse): string[] =>
  pageLinksIn(firstText(bodyOf(item)), namesOf(site, item), remoteId);

/** In UTC, or empty for what isn't a time. */
export function isoTime(value: unknown): string {
  const time = Date.parse(firstText(value));
  return Number.isNaN(time) ? '' : new Date(time).toISOString();
}

function pathOf(kind: SourceKind, remoteId: string, item: RemoteRecord): string {
  const paths: Record<SourceKind, string> = {
    syllabus: 'assignments/syllabus',
    announcement: `discussion_topics/${remoteId}`,
    discussion: `discussion_topics/${remoteId}`,
    assignment: `assignments/${remoteId}`,
    page: `pages/${encodeURIComponent(firstText(item.url))}`,
    file: `files/${remoteId}`,
  };
  return paths[kind];
}

function isAvailable(kind: SourceKind, item: RemoteRecord): boolean {
  // A file that is linked in an assignment or a page lies in a hidden folder, and downloads all the same.
  if (item.hidden_for_user === true && kind !== 'file') return false;
  // A topic is "locked" when it takes no more replies, an assignment after its deadline: both stay readable.
  if (kind === 'announcement' || kind === 'discussion') {
    return !isRecord(item.lock_info) || item.lock_info.can_view === true;
  }
  return kind === 'assignment' || item.locked_for_user !== true;
}

function submissionOf(assignment: RemoteRecord, now: Date): AssignmentSubmission {
  const submission = recordOf(assignment.submission);
  const types = Array.isArray(assignment.submission_types) ? assignment.submission_types : [];
  const submittedAt = isoTime(submission.submitted_at) ? firstText(submission.submitted_at) : null;
  const state = submission.workflow_state;

  function status(): AssignmentSubmission['status'] {
    if (submission.excused === true) return 'excused';
    if (submittedAt || state === 'submitted' || state === 'pending_review') {
      return state === 'graded' ? 'graded' : 'submitted';
    }
    if (submission.missing === true) return 'missing';
    if (state === 'graded') return 'graded';
    if (types.length > 0 && types.every((type) => type === 'none' || type === 'not_graded'))
      return 'not_required';
    const isHandedInElsewhere = types.includes('on_paper') || types.includes('external_tool');
    return state === 'unsubmitted' && !isHandedInElsewhere ? 'unsubmitted' : 'unknown';
  }
  return { status: status(), submittedAt, checkedAt: now.toISOString() };
}
