// By their paths, because the packages don't export their font files.
import japaneseUrl from '../../../../node_modules/@embedpdf/fonts-jp/fonts/NotoSansJP-Regular.otf?url';
import koreanUrl from '../../../../node_modules/@embedpdf/fonts-kr/fonts/NotoSansKR-Regular.otf?url';
import simplifiedUrl from '../../../../node_modules/@embedpdf/fonts-sc/fonts/NotoSansHans-Regular.otf?url';
import traditionalUrl from '../../../../node_modules/@embedpdf/fonts-tc/fonts/NotoSansHant-Regular.otf?url';
import type { Pdfium } from './pdfium.ts';

const HANGUL_CHARSET = 129;
/** By the charset that the engine asks for. From then on, that number also stands for the font itself. */
const urls = new Map([
  [128, japaneseUrl],
  [HANGUL_CHARSET, koreanUrl],
  [134, simplifiedUrl],
  [136, traditionalUrl],
]);
const WHOLE_FILE = 0;

const fonts = new Map<number, Uint8Array>();

/** Synchronous, because the engine asks in the middle of a page and remembers a "no" for the whole document. */
function fetchFont(url: string): Uint8Array | undefined {
  const request = new XMLHttpRequest();
  request.open('GET', url, false);
  request.responseType = 'arraybuffer';
  try {
    request.send();
  } catch {
    return undefined;
  }
  return request.status === 200 ? new Uint8Array(request.response) : undefined;
}

/** Beside the engine's other work. */
export async function warmKoreanFont(): Promise<void> {
  const response = await fetch(koreanUrl).catch(() => undefined); // a page that needs it tries again, and reports
  if (response?.ok) fonts.set(HANGUL_CHARSET, new Uint8Array(await response.arrayBuffer()));
}

/** Korean, Japanese and Chinese PDFs often count on a font of the system. Ours stand in, each fetched when one asks. */
export function offerFallbackFonts(pdfium: Pdfium): void {
  const mapFont = (_self: number, _weight: number, _italic: number, charset: number) => {
    const url = urls.get(charset);
    if (!url) return 0;
    const font = fonts.get(charset) ?? fetchFont(url);
    if (font) fonts.set(charset, font);
    else console.error(`Could not load the PDF font ${url}.`);
    return font ? charset : 0;
  };
  const getFontData = (_self: number, charset: number, table: number, buffer: number, size: number) => {
    const font = fonts.get(charset);
    if (!font || table !== WHOLE_FILE) return 0;
    if (buffer && size >= font.length) pdfium.write(buffer, font);
    return font.length;
  };
  /** The engine keeps a font under this name. Without one it takes the PDF's, which may stand for several scripts. */
  const getFaceName = (_self: number, charset: number, buffer: number, size: number) => {
    const name = new TextEncoder().encode(`${charset}\0`);
    if (buffer && size >= name.length) pdfium.write(buffer, name);
    return name.length;
  };
  // FPDF_SYSFONTINFO, field by field.
  const fields = Object.values({
    version: 1,
    release: pdfium.callback('vi', () => {}),
    enumFonts: pdfium.callback('vii', () => {}),
    mapFont: pdfium.callback('iiiiiiii', mapFont),
    getFont: pdfium.callback('iii', () => 0),
    getFontData: pdfium.callback('iiiiii', getFontData),
    getFaceName: pdfium.callback('iiiii', getFaceName),
    getFontCharset: pdfium.callback('iii', (_self, charset) => charset),
    deleteFont: pdfium.callback('vii', () => {}),
  });
  const address = pdfium.allocate(fields.length * 4);
  pdfium.write(address, new Uint8Array(Uint32Array.from(fields).buffer));
  pdfium.api.FPDF_SetSystemFontInfo(address);
}
