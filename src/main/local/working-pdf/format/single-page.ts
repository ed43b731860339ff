import { noEncryption } from './encryption.ts';
import type { Page, PdfFile } from './pdf-file.ts';
import { type WrittenObject, writeNewFile, writeObject } from './update.ts';
import { asDict, type Dict, Ref, Stream, type Value } from './values.ts';

/** Sent ahead of the file, more than this would hold it up. */
const MAX_BYTES = 2 ** 22;

/** What gives a page its size. */
const SIZE_KEYS = ['Type', 'Parent', 'MediaBox', 'CropBox', 'Rotate'];
/** Nothing of it is seen, and some programs keep their whole project there. */
const UNSEEN_KEYS = ['PieceInfo', 'Metadata', 'Thumb'];

const only = (keys: string[], from: Dict): Dict => new Map([...from].filter(([key]) => keys.includes(key)));
const without = (keys: string[], from: Dict): Dict =>
  new Map([...from].filter(([key]) => !keys.includes(key)));

function* refsIn(value: Value): Generator<Ref> {
  if (value instanceof Ref) yield value;
  else if (value instanceof Stream) yield* refsIn(value.dict);
  else if (value instanceof Map || Array.isArray(value))
    for (const inner of value.values()) yield* refsIn(inner);
}

/**
 * A small PDF with all of the file's pages, of which only `shown` has its content. Returns nothing where that isn't
 * small, or where a form's fields lead to every other page.
 */
export function withSinglePage(file: PdfFile, pages: Page[], shown: Page): Buffer | undefined {
  const catalog = asDict(file.get(file.newest.trailer, 'Root'));
  if (catalog.has('AcroForm')) return undefined;
  const known = new Map<number, Value>(pages.map(({ ref, dict }) => [ref.number, only(SIZE_KEYS, dict)]));
  known.set(shown.ref.number, without(UNSEEN_KEYS, shown.dict));

  const root = new Ref(file.size);
  const objects: WrittenObject[] = [];
  const seen = new Set<number>();
  const waiting: [Ref, Value][] = [[root, only(['Type', 'Pages', 'OCProperties'], catalog)]];
  let bytes = 0;
  for (const [ref, value] of waiting) {
    const written = writeObject(ref, value, noEncryption);
    objects.push(written);
    bytes += written.bytes.length;
    if (bytes > MAX_BYTES) return undefined;
    for (const inner of refsIn(value)) {
      if (seen.has(inner.number)) continue;
      seen.add(inner.number);
      waiting.push([inner, known.get(inner.number) ?? file.resolve(inner)]);
    }
  }
  return writeNewFile(root, objects);
}
