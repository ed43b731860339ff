import { PDFDocument } from '@cantoo/pdf-lib';
import { type Pdf, savePdf } from './drawing.ts';
import { textDocument, textPdf } from './lectures.ts';

const asText = (bytes: Uint8Array) => Array.from(bytes, (byte) => String.fromCharCode(byte)).join('');
const asBytes = (text: string): Pdf => Uint8Array.from(text, (letter) => letter.charCodeAt(0));
const twoPages = (text: string) => [{ lines: [text] }, { lines: ['Second page'] }];

async function protectedPdf(userPassword: string) {
  const document = await textDocument(twoPages('Protected text'));
  document.encrypt({ ownerPassword: 'owner', userPassword, permissions: { modifying: false } });
  return savePdf(document);
}

/** Encrypted, yet it opens without a password. Page 1 says "Protected text". */
export const ownerPasswordPdf = () => protectedPdf('');

/** Opens only with the password "secret". */
export const userPasswordPdf = () => protectedPdf('secret');

/** Its cross-reference table is lost; readers repair that. Page 1 says "Damaged table". */
export async function damagedTablePdf() {
  const whole = asText(await textPdf(...twoPages('Damaged table')));
  return asBytes(whole.replace(/startxref\n\d+/, 'startxref\n99').replace('\nxref\n', '\nxxxx\n'));
}

/** As a careless web server sends it. Page 1 says "Junk first". */
export async function junkBeforeHeaderPdf() {
  return asBytes(`<!-- download -->\n${asText(await textPdf(...twoPages('Junk first')))}`);
}

/** Begins like a PDF, but no reader can open it. */
export const unreadablePdf = () => asBytes('%PDF-1.7\nThe download broke off here.');

export const zeroPagesPdf = async () => savePdf(await PDFDocument.create());
