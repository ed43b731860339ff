import { Failure } from '#contracts/failures';

// The values that a PDF is made of, and how they are written.

/** A JavaScript string stands for a PDF name. */
export type Value = null | boolean | number | string | PdfString | Ref | Value[] | Dict | Stream;
export type Dict = Map<string, Value>;

export class Ref {
  readonly number: number;
  readonly generation: number;

  constructor(number: number, generation = 0) {
    this.number = number;
    this.generation = generation;
  }
}

export class PdfString {
  readonly bytes: Buffer;
  readonly form: 'literal' | 'hex';

  constructor(bytes: Buffer, form: PdfString['form']) {
    this.bytes = bytes;
    this.form = form;
  }

  static of(text: string, form: PdfString['form']) {
    const plain = form === 'literal' && /^[ -~]*$/.test(text);
    return new PdfString(plain ? Buffer.from(text) : Buffer.from(`\ufeff${text}`, 'utf16le').swap16(), form);
  }

  get text() {
    const { bytes } = this;
    if (bytes[0] !== 0xfe || bytes[1] !== 0xff) return bytes.toString('latin1');
    return Buffer.from(bytes.subarray(2, bytes.length & ~1))
      .swap16()
      .toString('utf16le');
  }
}

export class Stream {
  readonly dict: Dict;
  /**
   * Still compressed. A function, since most streams of a file are never needed and decrypting them is slow. It fails
   * where the file tells a wrong length, unless `ofAnyLength`: then it looks for the end, as other readers do.
   */
  readonly data: (ofAnyLength?: boolean) => Uint8Array;

  constructor(dict: Dict, data: Stream['data']) {
    this.dict = dict;
    this.data = data;
  }
}

export const dict = (entries: Record<string, Value>): Dict => new Map(Object.entries(entries));

export const flateStream = (entries: Record<string, Value>, data: Uint8Array) =>
  new Stream(dict({ ...entries, Filter: 'FlateDecode' }), () => data);

/** Reading is strict on purpose: a file that surprises it is rewritten in full rather than appended to. */
export function unusual(what: string): never {
  throw new Failure('pdfDamaged', { message: `This PDF could not be read (${what}).` });
}

export const asDict = (value?: Value) => (value instanceof Map ? value : unusual('dictionary expected'));
export const asArray = (value?: Value) => (Array.isArray(value) ? value : unusual('array expected'));
export const asNumber = (value?: Value) => (typeof value === 'number' ? value : unusual('number expected'));
export const asStream = (value?: Value) => (value instanceof Stream ? value : unusual('stream expected'));
export const asBytes = (value?: Value) =>
  value instanceof PdfString ? value.bytes : unusual('string expected');

/** Never with an exponent: 1e-7 is no number in a PDF. */
export const decimal = (number: number) =>
  Number.isInteger(number) ? BigInt(number).toString() : number.toFixed(6).replace(/\.?0+$/, '');

const writeName = (name: string) =>
  `/${name.replace(/[^!-~]|[#%()/<>[\]{}]/g, (letter) => `#${Buffer.from(letter, 'latin1').toString('hex')}`)}`;

function writeString(bytes: Buffer, form: PdfString['form']) {
  if (form === 'hex') return `<${bytes.toString('hex')}>`;
  const escaped = bytes.toString('latin1').replace(/[()\\]/g, '\\$&');
  return `(${escaped.replaceAll('\r', '\\r').replaceAll('\n', '\\n')})`;
}

/** One letter for each byte. `encrypt` is applied to every string. */
export function writeValue(value: Value, encrypt = (bytes: Buffer) => bytes): string {
  if (value === null || typeof value === 'boolean') return String(value);
  if (typeof value === 'number') return decimal(value);
  if (typeof value === 'string') return writeName(value);
  if (value instanceof Ref) return `${value.number} ${value.generation} R`;
  if (value instanceof PdfString) return writeString(encrypt(value.bytes), value.form);
  if (value instanceof Stream) return unusual('stream inside a value');
  if (Array.isArray(value)) return `[${value.map((item) => writeValue(item, encrypt)).join(' ')}]`;
  return `<<${[...value].map(([key, item]) => `${writeName(key)} ${writeValue(item, encrypt)}`).join(' ')}>>`;
}
