// A download that is known already makes no new documents: it mends what is missing of the old ones.
import type { SourceVersion } from '#contracts/drelo';
import type { Row } from '#contracts/tables';
import { pageRanges, pagesIn } from '#shared/page-ranges';
import { plainFileText } from '../../local/plain-files.ts';
import { type Content, type Download, kindOf, type ParsedFile, parsePdf, readDocument } from './parse.ts';
import type { MaterialParts } from './parts.ts';

/** Whether the download and every document of the version are still there, rows and files. */
export function isIntact({ store, files }: MaterialParts, { path, documentIds }: SourceVersion): boolean {
  const paths = documentIds.map((id) => store.database.find('documents', id)?.storage_path);
  return [path, ...paths].every((each) => each !== undefined && files.hasDocument(each));
}

/** Puts the version's lost files back, with the student's marks. Returns what its source has now. */
export async function restoreVersion(
  parts: MaterialParts,
  download: Download,
  version: SourceVersion,
): Promise<Content> {
  const { store, files, workingPdf } = parts;
  const { source, bytes } = download;
  const documents = version.documentIds.flatMap((id) => store.database.find('documents', id) ?? []);
  if (!files.hasDocument(version.path)) {
    const document = documents.find(({ storage_path }) => storage_path === version.path);
    await (document ? workingPdf.restoreFile(document.id, bytes) : files.addDocument(version.path, bytes));
  }
  if (documents.length === 0) return { text: plainFileText(source.title, bytes).text };

  let parsed: ParsedFile | undefined;
  if (!isIntact(parts, version)) {
    if (kindOf(download) !== 'pdf') parsed = await parsePdf(parts, download);
    await restoreParts(parts, parsed?.pdf.bytes ?? bytes, documents, download.signal);
  }
  const hasItsText = source.text && !source.error && version === source.versions.at(-1);
  return hasItsText ? { text: source.text } : (parsed ?? readDocument(parts, download));
}

function restoreParts(
  { files, parser, workingPdf }: MaterialParts,
  pdf: Uint8Array,
  documents: Row<'documents'>[],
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
