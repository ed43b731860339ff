import { type Encryption, noEncryption, openEncryption } from './encryption.ts';
import { inflate } from './flate.ts';
import { Parser } from './parser.ts';
import {
  asArray,
  asBytes,
  asDict,
  asNumber,
  asStream,
  type Dict,
  Ref,
  Stream,
  unusual,
  type Value,
} from './values.ts';

/** Other readers see no object with a higher number. */
const HIGHEST_NUMBER = 2 ** 22;
/** So far before an object, its place in the cross-references may lie. */
const PLACE_BYTES = 256;
/** Of all packed objects, which stay in memory. Far above any lecture's, but a small file can unpack to any size. */
const MOST_UNPACKED_BYTES = 2 ** 28;

/** Where an object lies: at an offset, or packed into the stream with that number. Null for a free number. */
type Place = { offset: number; generation: number } | { packedIn: number } | null;

/** The cross-references that one writer left. */
export interface Section {
  offset: number;
  form: 'table' | 'stream';
  places: Map<number, Place>;
  trailer: Dict;
}

export interface Page {
  ref: Ref;
  dict: Dict;
}

/** Reads just enough of a PDF to append to it: its cross-references, single objects and the list of its pages. */
export class PdfFile {
  readonly bytes: Buffer;
  readonly newest: Section;
  /** The newest first. */
  readonly sections: Section[] = [];
  readonly encryption: Encryption = noEncryption;
  readonly #places = new Map<number, Place>();
  readonly #packs = new Map<number, { bytes: Buffer; offsets: Map<number, number> }>();
  readonly #shared = new Map<number, Value>();
  #unpackedBytes = 0;

  constructor(bytes: Buffer) {
    this.bytes = bytes;
    if (bytes.toString('latin1', 0, 5) !== '%PDF-') unusual('no header');
    const end = new Parser(bytes, bytes.lastIndexOf('startxref'));
    if (!end.take('startxref')) unusual('no cross-references');
    this.newest = this.#readSections(end.integer());

    const { trailer } = this.newest;
    if (trailer.has('Encrypt')) {
      const fileId = trailer.has('ID') ? asBytes(asArray(this.get(trailer, 'ID'))[0]) : Buffer.alloc(0);
      this.encryption = openEncryption(asDict(this.#inlined(trailer.get('Encrypt'), 3)), fileId);
    }
  }

  /** The first object number that is not in use. */
  get size() {
    let size = asNumber(this.get(this.newest.trailer, 'Size'));
    for (const number of this.#places.keys()) size = Math.max(size, number + 1);
    return Number.isInteger(size) && size <= HIGHEST_NUMBER ? size : unusual('impossible number of objects');
  }

  *refs() {
    for (const [number, place] of this.#places) {
      if (place) yield new Ref(number, 'offset' in place ? place.generation : 0);
    }
  }

  /** Follows a reference, if the value is one. A reference to nothing means null. */
  resolve(value: Value = null): Value {
    if (!(value instanceof Ref)) return value;
    const place = this.#places.get(value.number);
    if (!place) return null;
    return 'offset' in place
      ? this.#objectAt(place.offset, value)
      : this.#packedObject(place.packedIn, value);
  }

  get(dict: Dict, key: string) {
    return this.resolve(dict.get(key));
  }

  /** The same for what pages may have in common: it is read once, and stays in memory. */
  shared(value: Value = null): Value {
    if (!(value instanceof Ref)) return value;
    const found = this.#shared.get(value.number) ?? this.resolve(value);
    this.#shared.set(value.number, found);
    return found;
  }

  /** The filters of a stream, in the order in which they are undone. */
  filters({ dict }: Stream) {
    return [this.get(dict, 'Filter') ?? []].flat();
  }

  /** The plain data of a stream that is compressed with Flate, or not at all. */
  decode(stream: Stream, ofAnyLength = false) {
    const filters = this.filters(stream);
    if (!filters.length) return Buffer.from(stream.data(ofAnyLength));
    if (filters.length > 1 || filters[0] !== 'FlateDecode') unusual('unknown filter');
    const parameters = this.resolve([this.get(stream.dict, 'DecodeParms')].flat()[0]);
    return inflate(stream.data(ofAnyLength), parameters ? asDict(parameters) : undefined);
  }

  pages() {
    const pages: Page[] = [];
    const seen = new Set<number>();
    const visit = (ref?: Value) => {
      if (!(ref instanceof Ref) || seen.has(ref.number)) unusual('damaged list of pages');
      seen.add(ref.number);
      const dict = asDict(this.resolve(ref));
      if (dict.has('Kids')) asArray(this.get(dict, 'Kids')).forEach(visit);
      else if (dict.get('Type') !== 'Pages') pages.push({ ref, dict });
    };
    visit(asDict(this.get(this.newest.trailer, 'Root')).get('Pages'));
    return pages;
  }

  /** Readers find an object that isn't where the file says, each in their own way, or show a blank page. */
  requireSoundPlaces() {
    for (const [number, place] of this.#places) {
      // Some writers list unused numbers at offset 0.
      if (!place || !('offset' in place) || !place.offset) continue;
      const start = this.bytes.subarray(place.offset, place.offset + PLACE_BYTES);
      if (new Parser(start, 0).integer() !== number) unusual('misplaced object');
    }
  }

  /** With the references in so many levels of its dictionaries followed. */
  #inlined(value: Value | undefined, levels: number): Value {
    const found = this.resolve(value);
    if (!(found instanceof Map) || !levels) return found;
    return new Map([...found].map(([key, inner]) => [key, this.#inlined(inner, levels - 1)]));
  }

  /** Reads the section at `offset` and all earlier ones. What a newer one says holds. */
  #readSections(offset: number, seen = new Set<number>()) {
    const section = this.#readSection(offset);
    const { places, trailer } = section;
    seen.add(offset);
    this.sections.push(section);
    // In a hybrid file a stream speaks for the objects that the table calls free.
    const hidden = trailer.has('XRefStm') ? this.#readSection(asNumber(trailer.get('XRefStm'))).places : [];
    for (const [number, place] of hidden) if (!places.get(number)) places.set(number, place);
    for (const [number, place] of places) if (!this.#places.has(number)) this.#places.set(number, place);
    const earlier = trailer.get('Prev');
    if (earlier && !seen.has(asNumber(earlier))) this.#readSections(asNumber(earlier), seen);
    return section;
  }

  #readSection(offset: number): Section {
    const parser = new Parser(this.bytes, offset);
    if (!parser.take('xref')) return this.#readStreamSection(offset);
    const places = new Map<number, Place>();
    while (!parser.take('trailer')) {
      const first = parser.integer();
      for (let number = first, end = first + parser.integer(); number < end; number++) {
        const place = { offset: parser.integer(), generation: parser.integer() };
        places.set(number, parser.word() === 'n' ? place : null);
      }
    }
    return { offset, form: 'table', places, trailer: asDict(parser.value()) };
  }

  #readStreamSection(offset: number): Section {
    const stream = asStream(this.#objectAt(offset));
    const trailer = stream.dict;
    const data = this.decode(stream);
    const [typeWidth = 0, placeWidth = 0, generationWidth = 0] = asArray(trailer.get('W')).map(asNumber);
    const runs = asArray(trailer.get('Index') ?? [0, trailer.get('Size') ?? 0]).map(asNumber);
    if (placeWidth < 1) unusual('damaged cross-references');
    let at = 0;
    const field = (width: number) => {
      let value = 0;
      for (const end = at + width; at < end; at++) value = value * 256 + data.readUInt8(at);
      return value;
    };
    const places = new Map<number, Place>();
    for (let run = 0; run < runs.length; run += 2) {
      const [first = 0, count = 0] = runs.slice(run, run + 2);
      for (let number = first; number < first + count && at < data.length; number++) {
        const type = typeWidth ? field(typeWidth) : 1;
        const [where, generation] = [field(placeWidth), field(generationWidth)];
        if (type === 1) places.set(number, { offset: where, generation });
        else places.set(number, type === 2 ? { packedIn: where } : null);
      }
    }
    return { offset, form: 'stream', places, trailer };
  }

  #objectAt(offset: number, expected?: Ref) {
    const { bytes, encryption } = this;
    const parser = new Parser(bytes, offset);
    const ref = new Ref(parser.integer(), parser.integer());
    if (!parser.take('obj') || (expected && ref.number !== expected.number)) unusual('misplaced object');
    parser.decrypt = (string) => encryption.strings.decrypt(ref, string);
    const value = parser.value();
    if (!(value instanceof Map && parser.take('stream'))) return value;

    if (bytes[parser.at] === 0x0d) parser.at++;
    if (bytes[parser.at] === 0x0a) parser.at++;
    return new Stream(value, (ofAnyLength) => {
      let end = parser.at + Number(this.get(value, 'Length'));
      if (!new Parser(bytes, end).take('endstream')) {
        end = ofAnyLength ? bytes.indexOf('endstream', parser.at) : -1;
        if (end < 0) unusual('wrong length of a stream');
        if (bytes[end - 1] === 0x0a) end--;
        if (bytes[end - 1] === 0x0d) end--;
      }
      return encryption.streams.decrypt(ref, bytes.subarray(parser.at, end));
    });
  }

  #packedObject(packNumber: number, { number }: Ref) {
    const pack = this.#packs.get(packNumber) ?? this.#unpack(packNumber);
    return new Parser(pack.bytes, pack.offsets.get(number) ?? unusual('missing object')).value();
  }

  #unpack(packNumber: number) {
    const stream = asStream(this.resolve(new Ref(packNumber)));
    const pack = { bytes: this.decode(stream), offsets: new Map<number, number>() };
    this.#unpackedBytes += pack.bytes.length;
    if (this.#unpackedBytes > MOST_UNPACKED_BYTES) unusual('too much to unpack');
    const first = asNumber(this.get(stream.dict, 'First'));
    const index = new Parser(pack.bytes, 0);
    for (let left = asNumber(this.get(stream.dict, 'N')); left > 0; left--) {
      pack.offsets.set(index.integer(), first + index.integer());
    }
    this.#packs.set(packNumber, pack);
    return pack;
  }
}
