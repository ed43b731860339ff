// A glance at a file's cross-references, to learn whether the engine may believe them.

/** The places that one writer of the file has listed, and the dictionary that names those before. */
interface Section {
  places: [number: number, offset: number][];
  trailer: string;
}

const ENTRY_BYTES = 20;
/** Room for a trailer, or for what may stand before a file's header or after its end. */
const GLANCE_BYTES = 4096;
const PLAIN_OBJECT = 1;
const ADD_ROW_ABOVE = 2;

const latin1 = new TextDecoder('latin1');
const textAt = (pdf: Uint8Array, offset: number, length = GLANCE_BYTES) =>
  latin1.decode(pdf.subarray(offset, offset + length));

/** The whole numbers that follow a key, alone or as a list. */
const numbersOf = (dictionary: string, key: string) =>
  new RegExp(`/${key}\\b\\s*\\[?([\\d\\s]+)`).exec(dictionary)?.[1]?.match(/\d+/g)?.map(Number);

function readTable(pdf: Uint8Array, start: number): Section {
  const places: Section['places'] = [];
  for (let at = start; ; ) {
    const [heading, first, count] = /^(?:\s*xref)?\s*(\d+)\s+(\d+)\s*/.exec(textAt(pdf, at, 64)) ?? [];
    if (!heading) return { places, trailer: textAt(pdf, at).split('startxref')[0] ?? '' };
    at += heading.length;
    for (let index = 0; index < Number(count) && at < pdf.length; index++, at += ENTRY_BYTES) {
      const entry = textAt(pdf, at, ENTRY_BYTES);
      if (entry.includes('n')) places.push([Number(first) + index, Number.parseInt(entry, 10)]);
    }
  }
}

async function readStream(pdf: Uint8Array, start: number): Promise<Section> {
  const [trailer = ''] = /^.*?stream\r?\n/s.exec(textAt(pdf, start)) ?? [];
  const [length = 0] = numbersOf(trailer, 'Length') ?? [];
  const [typeWidth = 0, placeWidth = 0, lastWidth = 0] = numbersOf(trailer, 'W') ?? [];
  const runs = numbersOf(trailer, 'Index') ?? [0, ...(numbersOf(trailer, 'Size') ?? [])];
  let content = new Blob([pdf.slice(start + trailer.length, start + trailer.length + length)]).stream();
  if (trailer.includes('/Filter')) content = content.pipeThrough(new DecompressionStream('deflate'));
  const data = new Uint8Array(await new Response(content).arrayBuffer());

  const places: Section['places'] = [];
  const row = new Uint8Array(typeWidth + placeWidth + lastWidth);
  const field = (from: number, width: number) =>
    row.subarray(from, from + width).reduce((value, byte) => value * 256 + byte, 0);
  const hasRowFilters = trailer.includes('/Predictor');
  for (let at = 0; runs.length > 0 && placeWidth > 0; ) {
    const [first = 0, count = 0] = runs.splice(0, 2);
    for (let number = first; number < first + count && at < data.length; number++) {
      const filter = hasRowFilters ? data[at++] : 0;
      if (filter && filter !== ADD_ROW_ABOVE) return { places, trailer };
      row.set(row.map((above) => (data[at++] ?? 0) + (filter ? above : 0)));
      if (typeWidth === 0 || field(0, typeWidth) === PLAIN_OBJECT)
        places.push([number, field(typeWidth, placeWidth)]);
    }
  }
  return { places, trailer };
}

/** What can't be read here counts as sound: the engine notices a table that is damaged as a whole. */
export async function hasMisplacedObject(file: Uint8Array): Promise<boolean> {
  const pdf = file.subarray(Math.max(0, textAt(file, 0).indexOf('%PDF-')));
  const ending = textAt(pdf, Math.max(0, pdf.length - GLANCE_BYTES));
  const newest = [...ending.matchAll(/startxref\s+(\d+)/g)].at(-1);
  const starts = new Set(newest ? [Number(newest[1])] : []);
  for (const start of starts) {
    const isTable = /^\s*xref/.test(textAt(pdf, start, 64));
    const section = isTable ? readTable(pdf, start) : await readStream(pdf, start).catch(() => undefined);
    if (!section) continue;
    for (const [number, offset] of section.places) {
      // Some writers list unused numbers at offset 0.
      if (offset && Number(/^\s*(\d+)\s+\d+\s*obj/.exec(textAt(pdf, offset, 48))?.[1]) !== number)
        return true;
    }
    for (const [, earlier] of section.trailer.matchAll(/\/(?:Prev|XRefStm)\s+([1-9]\d*)/g))
      starts.add(Number(earlier));
  }
  return false;
}
