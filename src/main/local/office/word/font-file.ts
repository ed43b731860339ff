/** The tables of an OpenType font, by their four letters. */
export type FontTables = Map<string, Buffer>;

const ENTRY = 16;
const WORD = 4;

export function readFont(file: Buffer): FontTables {
  const tables: FontTables = new Map();
  for (let entry = 12; entry < 12 + ENTRY * file.readUInt16BE(4); entry += ENTRY) {
    const start = file.readUInt32BE(entry + 8);
    const table = file.subarray(start, start + file.readUInt32BE(entry + 12));
    tables.set(file.toString('latin1', entry, entry + 4), Buffer.from(table));
  }
  return tables;
}

function checksum(table: Buffer): number {
  let sum = 0;
  for (let at = 0; at < table.length; at += WORD) sum = (sum + table.readUInt32BE(at)) >>> 0;
  return sum;
}

export function writeFont(tables: FontTables): Buffer {
  const entries = [...tables].sort(([one], [other]) => (one < other ? -1 : 1));
  const header = Buffer.alloc(12 + ENTRY * entries.length);
  const largestPower = Math.floor(Math.log2(entries.length));
  header.write('OTTO', 'latin1');
  header.writeUInt16BE(entries.length, 4);
  header.writeUInt16BE(ENTRY * 2 ** largestPower, 6);
  header.writeUInt16BE(largestPower, 8);
  header.writeUInt16BE(ENTRY * (entries.length - 2 ** largestPower), 10);
  const parts = [header];
  let start = header.length;
  for (const [index, [name, table]] of entries.entries()) {
    const padded = Buffer.concat([table, Buffer.alloc(-table.length & (WORD - 1))]);
    const entry = 12 + ENTRY * index;
    header.write(name, entry, 'latin1');
    header.writeUInt32BE(checksum(padded), entry + 4);
    header.writeUInt32BE(start, entry + 8);
    header.writeUInt32BE(table.length, entry + 12);
    parts.push(padded);
    start += padded.length;
  }
  return Buffer.concat(parts);
}

const WINDOWS_UNICODE_ENGLISH = [3, 1, 0x409];

/** The table of a font's names: 1 is the family's, 2 the style's. */
export function namesTable(names: Record<number, string>): Buffer {
  const texts = Object.entries(names).map(([id, text]) => ({
    id: Number(id),
    bytes: Buffer.from(text, 'utf16le').swap16(),
  }));
  let length = 0;
  const records = texts.flatMap(({ id, bytes }) => {
    length += bytes.length;
    return [...WINDOWS_UNICODE_ENGLISH, id, bytes.length, length - bytes.length];
  });
  return Buffer.concat([
    numbers(0, texts.length, 6 + 2 * records.length, ...records),
    ...texts.map(({ bytes }) => bytes),
  ]);
}

/** Four letters, as the two numbers that they are. */
export const tagNumbers = (tag: string): number[] => {
  const bytes = Buffer.from(tag, 'latin1');
  return [bytes.readUInt16BE(0), bytes.readUInt16BE(2)];
};

/** Numbers, and tables of their own: those follow at the end, and where they begin stands in their place. */
export function tableOf(...parts: (number | Buffer)[]): Buffer {
  let end = 2 * parts.length;
  const offsets = parts.map((part) => {
    if (typeof part === 'number') return part;
    end += part.length;
    return end - part.length;
  });
  return Buffer.concat([numbers(...offsets), ...parts.filter((part) => typeof part !== 'number')]);
}

/** Numbers of two bytes each, as most of a font's tables consist of. */
export function numbers(...values: number[]): Buffer {
  const bytes = Buffer.alloc(2 * values.length);
  for (const [index, value] of values.entries()) bytes.writeUInt16BE(value & 0xffff, 2 * index);
  return bytes;
}
