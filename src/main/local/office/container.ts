const MAX_UNPACKED_BYTES = 2 ** 30;

const END_OF_ZIP = Buffer.from('PK\x05\x06', 'latin1');
/** A file named .docx may also be in the older format, or rich text. */
const WORD_BEGINNINGS = ['PK', '\xd0\xcf\x11\xe0', '{\\rtf'];

const view = (bytes: Uint8Array) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
const beginsWith = (file: Buffer, text: string) => file.toString('latin1', 0, text.length) === text;

/** LibreOffice would print anything else, such as a site's sign-in page, as text. */
export const isWordFile = (bytes: Uint8Array) =>
  WORD_BEGINNINGS.some((text) => beginsWith(view(bytes), text));

/** Goes by the ZIP file's own list. Throws for a list that is cut off. */
export function isZipBomb(bytes: Uint8Array): boolean {
  const file = view(bytes);
  const end = beginsWith(file, 'PK') ? file.lastIndexOf(END_OF_ZIP) : -1;
  if (end < 0) return false;
  let unpacked = 0;
  let entry = file.readUInt32LE(end + 16);
  while (beginsWith(file.subarray(entry), 'PK\x01\x02')) {
    unpacked += file.readUInt32LE(entry + 24);
    // The name, the extra fields and the comment follow the 46 bytes that every entry has.
    entry += [28, 30, 32].reduce((length, field) => length + file.readUInt16LE(entry + field), 46);
  }
  return unpacked > MAX_UNPACKED_BYTES;
}
