// A download that is known already makes no new documents: it mends what is missing of the old ones. A document whose
// row is gone was deleted by the student, and stays away; one whose file is gone was lost.
import type { SourceVersion } from '#contracts/drelo';
import type { Row } from '#contracts/tables';
import { pageRanges, pagesIn } from '#shared/page-ranges';
import { plainFileText } from '../../local/plain-files.ts';
import { type Content, type Download, kindOf, type ParsedFile, parsePdf, readDocument } from './parse.ts';
import type { MaterialParts } from './parts.ts';

/** In page order, with a gap for each that the student has deleted. */
export const documentsOf = ({ store }: Pick<MaterialParts, 'store'>, { documentIds }: SourceVersion) =>
  documentIds.map((id) => store.database.find('documents', id));

/** Whether no file of the version was lost. */
export function isIntact(parts: MaterialParts, version: SourceVersion): boolean {
  const documents = documentsOf(parts, version);
  const kept = documents.flatMap((document) => document?.storage_path ?? []);
  const isDeleted = documents.length > 0 && kept.length === 0;
  return isDeleted || [version.path, ...kept].every((path) => parts.files.hasDocument(path));
}

/** Puts the version's lost files back, with the student's marks. Returns what its source has now. */
export async function restoreVersion(
  parts: MaterialParts,
  download: Download,
  version: SourceVersion,
): Promise<Content> {
  const { files, workingPdf } = parts;
  const { source, bytes } = download;
  const documents = documentsOf(parts, version);
  if (!isIntact(parts, version) && !files.hasDocument(version.path)) {
    const document = documents.find((each) => each?.storage_path === version.path);
    await (document ? workingPdf.restoreFile(document.id, bytes) : files.addDocument(version.path, bytes));
  }
  if (documents.length === 0) return { text: plainFileText(source.title, bytes).text };

  let parsed: ParsedFile | undefined;
  if (!isIntact(parts, version)) {
    if (kindOf(download) !== 'pdf') parsed = await parsePdf(parts, download);
    await restoreParts(parts, parsed?.pdf.bytes ?? bytes, documents, download.signal);
  }
  const hasItsText = source.text && !source.error && version === source.versions.at(-1);
  const isDeleted = !documents.some(Boolean); // and its words with it
  return hasItsText || isDeleted ? { text: source.text } : (parsed ?? readDocument(parts, download));
}

function restoreParts(
  { files, parser, workingPdf }: MaterialParts,
  pdf: Uint8Array,
  documents: (Row<'documents'> | undefined)[],
  signal: AbortSignal,
): Promise<void> {
  return parser.withPdf(pdf, signal, async ({ pageCount, copyPages }) => {
    // Not by the rows' own page counts, which grow when the student adds a page in another app.
    for (const [index, range] of pageRanges(pageCount).entries()) {
      const document = documents[index];
      if (!document || files.hasDocument(document.storage_path)) continue;
      await workingPdf.restoreFile(document.id, await copyPages(pagesIn(range)));
    }
  });
}
