// A file that the teacher replaces becomes a new version beside the old one, which keeps its documents.
import { randomUUID } from 'node:crypto';
import type { DreloSource, SourceVersion } from '#contracts/drelo';
import { Failure, toStored } from '#contracts/failures';
import { studyCopyExtension } from '#contracts/office';
import { digestInTurns } from '../../local/digest.ts';
import { organizeCourseMaterials } from '../../local/filing/index.ts';
import { originalFilename, type StoredPart, storeDocuments } from '../../local/store-documents.ts';
import { becomesDocuments, type Download, kindOf, readContent } from './parse.ts';
import type { MaterialParts } from './parts.ts';
import { documentsOf, restoreVersion } from './restore.ts';

const MAX_TITLE_LENGTH = 500;

/** Makes these bytes the newest version of their source, and saves it. A failure changes no record. */
export async function importMaterial(parts: MaterialParts, download: Download): Promise<void> {
  const { store } = parts;
  const { source, signal } = download;
  const hash = await digestInTurns(download.bytes);
  signal.throwIfAborted();
  const known = source.versions.find((version) => version.hash === hash);
  if (!known || lacksDocuments(parts, download, known))
    return addVersion(parts, download, known ?? newVersion(parts, download, hash));

  const { text, warning } = await restoreVersion(parts, download, known);
  signal.throwIfAborted();
  store.saveSources([{ ...withNewest(source, known), text, ...toStored(warning) }]);
}

function lacksDocuments(parts: MaterialParts, download: Download, known: SourceVersion): boolean {
  const documents = documentsOf(parts, known);
  if (documents.length === 0) return becomesDocuments(download);
  // What the student has deleted stays away until they ask for it, or the teacher goes back to it.
  const mayComeBack = download.isWanted || known !== download.source.versions.at(-1);
  const isDeleted = documents.every((document) => !document);
  return mayComeBack && (becomesDocuments(download) ? documents.includes(undefined) : isDeleted);
}

const withNewest = (source: DreloSource, newest: SourceVersion): DreloSource => ({
  ...source,
  versions: [...source.versions.filter(({ hash }) => hash !== newest.hash), newest],
});

const directoryOf = ({ files }: MaterialParts) => `${files.userId}/drelo`;

/** Whether a stored file came from a course's site, which may have removed it since. */
export const isFromSite = (storagePath: string) => /^[^/]+\/drelo\//.test(storagePath);

function newVersion(parts: MaterialParts, download: Download, hash: string): SourceVersion {
  const { title } = download.source;
  const kind = kindOf(download);
  const extension = kind === 'pdf' ? '.pdf' : (title.match(/\.[a-z\d]{1,8}$/i)?.[0] ?? '.bin');
  // The student opens a Word or Hangul file from Finder, and should know it there by its name.
  const name = randomUUID() + (kind === 'office' ? `/${originalFilename(title)}` : extension);
  const downloadedAt = new Date().toISOString();
  return { hash, path: `${directoryOf(parts)}/${name}`, documentIds: [], downloadedAt };
}

async function addVersion(parts: MaterialParts, download: Download, version: SourceVersion): Promise<void> {
  const { store, files, parser } = parts;
  const { database } = store;
  const { source, bytes, signal } = download;
  const { text, read, pdf, warning } = await readContent(parts, download);
  const kept = documentsOf(parts, version);
  const file = {
    original: { path: version.path, bytes },
    pdf,
    directory: directoryOf(parts),
    isStored: (part: number) => kept[part] !== undefined,
    canBeFetchedAgain: true,
    signal,
  };

  await storeDocuments({ database, files, parser }, file, (documents) => {
    if (!database.find('courses', source.courseId)) throw new Failure('courseRemoved');
    const hasDocuments = documents.length > 0 || kept.some(Boolean);
    const documentIds = hasDocuments ? [...version.documentIds] : [];
    for (const { part, id } of documents) documentIds[part] = id;
    const updated = withNewest(source, { ...version, documentIds });
    // The parts share one date. The library then lists the last row first, so part 1 is written last.
    for (const document of documents.toReversed()) {
      database.mutate('documents', {
        id: document.id,
        user_id: database.userId,
        course_id: source.courseId,
        title: documentTitle(updated, document),
        page_count: document.pageCount,
        storage_path: document.path,
        created_at: source.fileDate || version.downloadedAt,
        course_context: `Imported from TARVEL Drelo. Original source: ${source.url}`,
      });
    }
    store.saveSources([{ ...updated, text, ...toStored(warning) }]);
    organizeCourseMaterials(database, store.sources(source.courseId), [source.courseId]);
    const whole = documents.find(({ pageCount }) => pageCount === pdf?.pageCount);
    if (whole && pdf && read) parts.keepText?.({ id: whole.id, storage_path: whole.path }, read, pdf.bytes);
  });
}

function documentTitle({ title, versions }: DreloSource, { suffix }: StoredPart): string {
  const extension = studyCopyExtension.test(title) ? studyCopyExtension : /\.pdf$/i;
  // A Mac may have uploaded the name with its Korean syllables taken apart.
  const name = title.normalize('NFC').replace(extension, '').trim() || 'Untitled';
  const revision = versions.length > 1 ? ` · revision ${versions.length}` : '';
  return (name + suffix + revision).slice(0, MAX_TITLE_LENGTH);
}
