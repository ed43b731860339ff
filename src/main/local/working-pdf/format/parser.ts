import { type Dict, PdfString, Ref, unusual, type Value } from './values.ts';

const codes = (letters: string) => new Set(Buffer.from(letters));
const whiteSpace = codes('\0\t\n\f\r ');
const lineEnds = codes('\r\n');
const wordEnds = codes('\0\t\n\f\r ()<>[]{}/%');
const escapes: Record<string, string> = { n: '\n', r: '\r', t: '\t', b: '\b', f: '\f', '\n': '' };
const constants = new Map([
  ['true', true],
  ['false', false],
  ['null', null],
]);
const wholeNumber = /^\d+$/;

/** Reads words and values, one after the other, from a place in the bytes of a PDF. */
export class Parser {
  readonly bytes: Buffer;
  at: number;
  /** Applied to every string that is read from now on. */
  decrypt = (bytes: Buffer) => bytes;

  constructor(bytes: Buffer, at: number) {
    this.bytes = bytes;
    this.at = at;
  }

  /** Passes over `text` if it comes next. */
  take(text: string) {
    this.#skipSpace();
    for (let index = 0; index < text.length; index++) {
      if (this.bytes[this.at + index] !== text.charCodeAt(index)) return false;
    }
    this.at += text.length;
    return true;
  }

  word() {
    this.#skipSpace();
    return this.#restOfWord();
  }

  integer() {
    const word = this.word();
    return wholeNumber.test(word) ? Number(word) : unusual('whole number expected');
  }

  value(): Value {
    if (this.take('/')) return this.#name();
    if (this.take('<<')) return this.#dict();
    if (this.take('[')) return this.#array();
    if (this.take('(')) return new PdfString(this.decrypt(this.#literalString()), 'literal');
    if (this.take('<')) return new PdfString(this.decrypt(this.#hexString()), 'hex');
    const word = this.word();
    if (wholeNumber.test(word)) return this.#reference(Number(word)) ?? Number(word);
    if (/^[+-]?(\d+(\.\d*)?|\.\d+)$/.test(word)) return Number(word);
    const constant = constants.get(word);
    return constant === undefined ? unusual('value expected') : constant;
  }

  #skipSpace() {
    for (let inComment = false; this.at < this.bytes.length; this.at++) {
      const byte = this.bytes[this.at] ?? 0;
      if (inComment) inComment = !lineEnds.has(byte);
      else if (byte === 0x25) inComment = true;
      else if (!whiteSpace.has(byte)) return;
    }
  }

  #restOfWord() {
    let word = '';
    for (
      let byte = this.bytes[this.at];
      byte !== undefined && !wordEnds.has(byte);
      byte = this.bytes[++this.at]
    ) {
      word += String.fromCharCode(byte);
    }
    return word;
  }

  #reference(number: number) {
    const { at } = this;
    const generation = this.word();
    if (wholeNumber.test(generation) && this.word() === 'R') return new Ref(number, Number(generation));
    this.at = at;
  }

  #name() {
    const word = this.#restOfWord();
    return word.replace(/#([0-9a-f]{2})/gi, (_, hex: string) =>
      String.fromCharCode(Number.parseInt(hex, 16)),
    );
  }

  #array() {
    const items: Value[] = [];
    while (!this.take(']')) items.push(this.value());
    return items;
  }

  #dict() {
    const entries: Dict = new Map();
    while (!this.take('>>'))
      entries.set(this.take('/') ? this.#name() : unusual('name expected'), this.value());
    return entries;
  }

  #hexString() {
    const end = this.bytes.indexOf('>', this.at);
    if (end < 0) unusual('endless string');
    const digits = this.bytes.toString('latin1', this.at, end).replace(/[^0-9a-f]/gi, '');
    this.at = end + 1;
    return Buffer.from(digits.length % 2 ? `${digits}0` : digits, 'hex');
  }

  #literalString() {
    const start = this.at;
    for (let depth = 1; depth > 0; this.at++) {
      const letter = String.fromCharCode(this.bytes[this.at] ?? unusual('endless string'));
      if (letter === '\\') this.at++;
      else if (letter === '(') depth++;
      else if (letter === ')') depth--;
    }
    // A bare carriage return stays as it is: writers leave them in encrypted strings.
    const text = this.bytes
      .toString('latin1', start, this.at - 1)
      .replace(/\\(?:([0-7]{1,3})|\r\n?|(.))/gs, (_, octal?: string, letter = '\n') =>
        octal ? String.fromCharCode(Number.parseInt(octal, 8)) : (escapes[letter] ?? letter),
      );
    return Buffer.from(text, 'latin1');
  }
}
