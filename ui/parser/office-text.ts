// The words of a Word or Hangul file, without the look of its pages: a search needs no more.
import type { TextKindName } from '#contracts/office';
import type { ParserHandlers } from '#contracts/parser';
import { formulaText } from './presentation/formulas/text.ts';
import { openWithinLimits } from './presentation/limits.ts';

/** What Word shows of a text that was changed, and of a drawing that is stored in two ways. */
const unseen = ['del', 'delText', 'instrText', 'Fallback'];
const breaks: Record<string, string> = { tab: '\t', br: '\n', cr: '\n' };

const withoutEmptyLines = (text: string) => text.replace(/\s*[\r\n]\s*/g, '\n').trim();

function wordsOf(element: Element): string {
  const { localName } = element;
  if (unseen.includes(localName)) return '';
  if (localName === 'oMath') return formulaText(element);
  if (localName === 't') return element.textContent ?? '';
  const parts = Array.from(element.children, wordsOf);
  if (localName === 'tr') return `${parts.map(withoutEmptyLines).filter(Boolean).join(' | ')}\n`;
  return (breaks[localName] ?? parts.join('')) + (localName === 'p' ? '\n' : '');
}

async function readWord(bytes: Uint8Array): Promise<string> {
  const zip = await openWithinLimits(bytes.slice().buffer);
  const xml = await zip.file('word/document.xml')?.async('string');
  if (xml === undefined) throw new Error('This is not a Word file.');
  return wordsOf(new DOMParser().parseFromString(xml, 'application/xml').documentElement);
}

async function readHangul(bytes: Uint8Array): Promise<string> {
  const { default: start, HwpDocument } = await import('@rhwp/core');
  const { default: engineUrl } = await import('@rhwp/core/rhwp_bg.wasm?url');
  await start({ module_or_path: engineUrl });
  const doc = new HwpDocument(bytes);
  try {
    return JSON.parse(doc.getTextFileUnicode());
  } finally {
    doc.free();
  }
}

const readers: Record<TextKindName, (bytes: Uint8Array) => Promise<string>> = {
  word: readWord,
  hangul: readHangul,
};

export const readOfficeText: ParserHandlers['readOfficeText'] = async ({ bytes, kind }) => ({
  text: withoutEmptyLines(await readers[kind](bytes)),
});
