// What a downloaded file is, and what can be read in it.
import type { DreloSource } from '#contracts/drelo';
import { codeOf, Failure } from '#contracts/failures';
import { officeFileExtension, studyCopyExtension } from '#contracts/office';
import type { Locale } from '#messages/text';
import type { CoursePdfExtraction } from '../../local/parser/index.ts';
import { plainFileText } from '../../local/plain-files.ts';
import type { MaterialParts } from './parts.ts';

/** A file of a course, as it has just arrived. */
export interface Download {
  source: DreloSource;
  bytes: Uint8Array;
  signal: AbortSignal;
  /** The student has asked for it: what they had deleted of it comes back too. */
  isWanted?: boolean;
  /** Set when the student has asked to study a Word or Hangul file: only then is it converted. */
  convertOffice?: { locale: Locale };
}

export interface ParsedFile {
  text: string;
  /** What has been read on the PDF's own pages. */
  read?: CoursePdfExtraction | undefined;
  /** The download itself, or the PDF that was made from it. */
  pdf: { bytes: Uint8Array; pageCount: number };
}

/** A file that is worth keeping although it couldn't be read comes with a warning. */
export type Content = Pick<ParsedFile, 'text'> & Partial<ParsedFile> & { warning?: Failure };

const isAnnouncedAsPdf = ({ mime, title }: DreloSource) =>
  mime === 'application/pdf' || /\.pdf$/i.test(title);

export function kindOf({ source, bytes }: Download): 'office' | 'pdf' | 'presentation' | 'other' {
  if (officeFileExtension.test(source.title)) return 'office';
  const beginning = String.fromCharCode(...bytes.subarray(0, 1024));
  // Junk may stand before a PDF's header. But so does an archive's own, and the first mark would ruin the archive.
  const mayHaveJunk = isAnnouncedAsPdf(source) && !beginning.startsWith('PK');
  if (mayHaveJunk ? beginning.includes('%PDF-') : beginning.startsWith('%PDF-')) return 'pdf';
  return studyCopyExtension.test(source.title) ? 'presentation' : 'other';
}

export function becomesDocuments(download: Download): boolean {
  const kind = kindOf(download);
  return kind === 'office' ? download.convertOffice !== undefined : kind !== 'other';
}

/** Reads a PDF; any other document is converted first. */
export async function parsePdf({ parser, office }: MaterialParts, download: Download): Promise<ParsedFile> {
  const { source, bytes, signal, convertOffice } = download;
  const kind = kindOf(download);
  if (kind === 'presentation') {
    const { text, ...pdf } = await office.convertPresentation(bytes, signal);
    return { text, pdf };
  }
  if (kind === 'office') {
    const pdf = await office.convertOfficePdf(bytes, source.title, convertOffice?.locale ?? 'en', signal);
    // The student can read it without its text.
    const read = await parser.extractPdf(pdf.bytes, { signal }).catch(() => undefined);
    signal.throwIfAborted();
    return { text: read?.text ?? '', read, pdf };
  }
  const read = await parser.extractPdf(bytes, { signal });
  return { text: read.text, read, pdf: { bytes, pageCount: read.pages } };
}

/** Of a file that becomes documents. */
export async function readDocument(parts: MaterialParts, download: Download): Promise<Content> {
  const { bytes, signal } = download;
  const kind = kindOf(download);
  try {
    return await parsePdf(parts, download);
  } catch (error) {
    signal.throwIfAborted();
    if (kind === 'office') throw error;
    if (kind === 'presentation') return { text: '', warning: new Failure('materialNotConverted') };
    if (codeOf(error) === 'pdfNeedsPassword') {
      return { text: '', warning: new Failure('materialNeedsPassword') };
    }
    // If it wasn't the text but the whole file that failed, this fails too.
    const pageCount = await parts.parser.withPdf(bytes, signal, async (pdf) => pdf.pageCount);
    return { text: '', pdf: { bytes, pageCount }, warning: new Failure('materialWithoutText') };
  }
}

/** A web page that a teacher has uploaded has the size that the site lists. */
function isOtherPage({ source: { sizeBytes }, bytes }: Download): boolean {
  const beginning = new TextDecoder().decode(bytes.subarray(0, 100));
  return (
    sizeBytes !== undefined && bytes.length !== sizeBytes && /^\s*<(?:!doctype )?html\b/i.test(beginning)
  );
}

export async function readContent(parts: MaterialParts, download: Download): Promise<Content> {
  const { source, bytes } = download;
  const kind = kindOf(download);
  // Most often it is the site's sign-in page.
  if (kind !== 'pdf' && kind !== 'office' && isAnnouncedAsPdf(source)) throw new Failure('materialIsPage');
  if (isOtherPage(download)) throw new Failure('dreloUnreadable');
  if (becomesDocuments(download)) return readDocument(parts, download);
  return { text: plainFileText(source.title, bytes).text };
}
