import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Failure } from '#contracts/failures';
import type { PageAnnotations } from '#core/schemas/annotations';
import { HiddenPageTimeout } from '../../platform/port.ts';
import { digest } from '../digest.ts';
import type { ParserPage, WithParser } from './page.ts';
import { drawPage } from './pdf-images.ts';
import { reusingPages } from './reused-page.ts';

const MAX_TEXT_LENGTH = 2_000_000;
/** The engine never gives memory back, so the page of a larger file ends with its call. */
const LARGE_FILE_BYTES = 20 * 1024 * 1024;

export interface CoursePdfExtraction {
  /** For each page a line "[Page N]", and its text on the next. */
  text: string;
  /** Of the whole PDF, also when the text ends early. */
  pages: number;
  /** Mivex has printed it, so a model wrote what it says. */
  isPrint?: boolean;
  /** A JPEG data URL for each page, when they were asked for. */
  pageImages?: string[];
  /** The numbers printed on the pages, when they were asked for; null when the PDF names none. */
  pageLabels?: string[] | null;
}

interface ExtractionOptions {
  signal: AbortSignal;
  withPageImages?: boolean;
  /** Reads nothing but the number of pages and their labels. */
  labelsOnly?: boolean;
  /** The marks to draw on each page's image, in place of those that the file holds. Index 0 is page 1. */
  overlays?: (PageAnnotations | null)[];
}

interface OpenPdf {
  pageCount: number;
  /** A PDF of its own with these pages, which are counted from 1. */
  copyPages(pages: number[]): Promise<Uint8Array>;
}

/**
 * The host never reads a PDF itself: each call has a hidden page do it. A file that can't be opened fails
 * with the code `pdfDamaged`, `pdfWithoutPages` or `pdfNeedsPassword`, one that takes forever with `pdfTooSlow`.
 */
export interface PdfParser {
  /** Another one may read what this one can't. */
  readonly version: string;
  /** A file that `openAsBlob` has opened never fills the host's memory. */
  extractPdf(pdf: Uint8Array | Blob, options: ExtractionOptions): Promise<CoursePdfExtraction>;
  withPdf<Result>(
    bytes: Uint8Array,
    signal: AbortSignal,
    work: (pdf: OpenPdf) => Promise<Result>,
  ): Promise<Result>;
}

/** The hidden page's file names each of its scripts with a hash, so it changes with any of them. */
export const parserVersion = (assetRoot: string) =>
  digest(readFileSync(join(assetRoot, 'drelo-parser.html')));

export function pdfParser(withParser: WithParser, version: string): PdfParser {
  const withReusedPage = reusingPages(withParser);
  async function withPageFor<Result>(
    pdf: Uint8Array | Blob,
    signal: AbortSignal,
    work: (parser: ParserPage) => Promise<Result>,
  ): Promise<Result> {
    const size = pdf instanceof Uint8Array ? pdf.length : pdf.size;
    try {
      return await (size > LARGE_FILE_BYTES ? withParser : withReusedPage)({ signal }, work);
    } catch (cause) {
      throw cause instanceof HiddenPageTimeout ? new Failure('pdfTooSlow', { cause }) : cause;
    }
  }
  return {
    version,
    extractPdf: (pdf, options) => withPageFor(pdf, options.signal, (parser) => extract(parser, pdf, options)),
    withPdf: (bytes, signal, work) =>
      withPageFor(bytes, signal, async (parser) => {
        const { pageCount } = await parser.call('openPdf', { address: parser.offer(bytes) });
        return work({
          pageCount,
          copyPages: async (pages) => (await parser.call('copyPdfPages', { pages })).bytes,
        });
      }),
  };
}

async function extract(
  parser: ParserPage,
  pdf: Uint8Array | Blob,
  { withPageImages, labelsOnly, overlays = [] }: ExtractionOptions,
): Promise<CoursePdfExtraction> {
  const { pageCount: pages } = await parser.call('openPdf', { address: parser.offer(pdf) });
  if (labelsOnly) return { text: '', pages, ...(await parser.call('readPdfLabels', {})) };

  const { pageTexts, isPrint } = await parser.call('readPdfText', { maxLength: MAX_TEXT_LENGTH });
  const text = withPageMarkers(pageTexts);
  if (!withPageImages) {
    const isCut = text.length > MAX_TEXT_LENGTH;
    const whole = isCut ? `${text}\n[Text indexing stopped at size limit.]` : text;
    return { text: whole, pages, ...(isPrint && { isPrint }) };
  }
  const pageImages: string[] = [];
  for (let page = 1; page <= pages; page++) {
    pageImages.push(await drawPage(parser, { page, marks: overlays[page - 1] }));
  }
  return { text: text.slice(0, MAX_TEXT_LENGTH), pages, pageImages };
}

/** Ends with the page that passes the limit. */
function withPageMarkers(pageTexts: string[]): string {
  let text = '';
  for (const [index, pageText] of pageTexts.entries()) {
    if (text.length > MAX_TEXT_LENGTH) break;
    text += `\n[Page ${index + 1}]\n${pageText}\n`;
  }
  return text;
}
