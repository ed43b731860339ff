// A PDF is changed by appending to it: new versions of some objects, then cross-references that lead to them.
import { type Encryption, noEncryption } from './encryption.ts';
import type { PdfFile } from './pdf-file.ts';
import { type Dict, dict, Ref, Stream, type Value, writeValue } from './values.ts';

/** An object as it stands in the file. */
export interface WrittenObject {
  ref: Ref;
  bytes: Buffer;
}

/** All that appending needs to know of a file; its bytes may leave the memory. */
export interface FileEnd {
  length: number;
  size: number;
  references: { offset: number; form: 'table' | 'stream' };
  trailer: Dict;
  encryption: Encryption;
}

const latin1 = (text: string) => Buffer.from(text, 'latin1');

export const closingLines = (referencesOffset: number) => `startxref\n${referencesOffset}\n%%EOF\n`;

export function endOf({ bytes, size, newest, encryption }: PdfFile): FileEnd {
  const trailer = new Map(
    [...newest.trailer].filter(([key]) => ['Root', 'Info', 'ID', 'Encrypt'].includes(key)),
  );
  return {
    length: bytes.length,
    size,
    references: { offset: newest.offset, form: newest.form },
    trailer,
    encryption,
  };
}

export function writeObject(ref: Ref, value: Value, { strings, streams }: Encryption): WrittenObject {
  const opening = (head: Value) =>
    `${ref.number} ${ref.generation} obj\n${writeValue(head, (bytes) => strings.encrypt(ref, bytes))}\n`;
  if (!(value instanceof Stream)) return { ref, bytes: latin1(`${opening(value)}endobj\n`) };
  const data = streams.encrypt(ref, value.data());
  const head = opening(new Map(value.dict).set('Length', data.length));
  return { ref, bytes: Buffer.concat([latin1(`${head}stream\n`), data, latin1('\nendstream\nendobj\n')]) };
}

/** The pieces that follow the file. `note` adds to the trailer, given the offset of the new cross-references. */
export function writeUpdate(end: FileEnd, objects: WrittenObject[], note?: (offset: number) => Dict) {
  const places: Placed[] = [];
  let offset = end.length + 1;
  for (const { ref, bytes } of objects) {
    places.push({ ref, offset });
    offset += bytes.length;
  }
  places.sort((one, other) => one.ref.number - other.ref.number);
  const size = Math.max(end.size, (places.at(-1)?.ref.number ?? 0) + 1);
  const trailer = new Map([...end.trailer, ['Prev', end.references.offset], ...(note?.(offset) ?? [])]);
  const references =
    end.references.form === 'table'
      ? referenceTable(places, trailer.set('Size', size))
      : referenceStream(places, trailer.set('Size', size + 1), { ref: new Ref(size), offset });
  return [latin1('\n'), ...objects.map(({ bytes }) => bytes), references, latin1(closingLines(offset))];
}

/** A PDF of these objects alone. */
export function writeNewFile(root: Ref, objects: WrittenObject[]): Buffer {
  const header = latin1('%PDF-1.7');
  const references = { offset: 0, form: 'table' } as const;
  const trailer = dict({ Root: root });
  const end = { length: header.length, size: 1, references, trailer, encryption: noEncryption };
  return Buffer.concat([header, ...writeUpdate(end, objects)]);
}

interface Placed {
  ref: Ref;
  offset: number;
}

function referenceTable(places: Placed[], trailer: Dict) {
  const digits = (number: number, count: number) => String(number).padStart(count, '0');
  const lines = places.map(
    ({ ref, offset }) => `${ref.number} 1\n${digits(offset, 10)} ${digits(ref.generation, 5)} n \n`,
  );
  return latin1(`xref\n0 1\n0000000000 65535 f \n${lines.join('')}trailer\n${writeValue(trailer)}\n`);
}

function referenceStream(others: Placed[], trailer: Dict, itself: Placed) {
  const places = [...others, itself];
  const data = Buffer.alloc(places.length * 7, 1);
  places.forEach(({ ref, offset }, index) => {
    data.writeUInt32BE(offset, index * 7 + 1);
    data.writeUInt16BE(ref.generation, index * 7 + 5);
  });
  const layout = dict({ Type: 'XRef', W: [1, 4, 2], Index: places.flatMap(({ ref }) => [ref.number, 1]) });
  return writeObject(itself.ref, new Stream(new Map([...layout, ...trailer]), () => data), noEncryption)
    .bytes;
}

/** Changes to a file that is in memory. */
export class Update {
  readonly file: PdfFile;
  readonly #objects = new Map<number, WrittenObject>();
  #size: number;

  constructor(file: PdfFile) {
    this.file = file;
    this.#size = file.size;
  }

  set(ref: Ref, value: Value) {
    this.#objects.set(ref.number, writeObject(ref, value, this.file.encryption));
    return ref;
  }

  add(value: Value) {
    return this.set(new Ref(this.#size++), value);
  }

  /** The changed file; the very same bytes if nothing was changed. */
  apply() {
    const { file } = this;
    if (!this.#objects.size) return file.bytes;
    return Buffer.concat([file.bytes, ...writeUpdate(endOf(file), [...this.#objects.values()])]);
  }
}
