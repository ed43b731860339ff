// The slow way for what is rare, through a full PDF library. It is loaded only when such a case comes.
import type { PDFDict, PDFDocument, PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { unusual } from './values.ts';

const loadLibrary = () => import('@cantoo/pdf-lib');

/** Far above any lecture; a few lists that name each other twice could otherwise make millions of pages. */
const mostPageEntries = 10_000;

/**
 * Readers count every entry in the tree of pages. So that page numbers mean the same to them and to us, each
 * entry gets an object of its own: a repeated page a copy, a missing one a blank page.
 */
async function mendPages({ context, catalog }: PDFDocument) {
  const { PDFArray, PDFDict, PDFName, PDFRef } = await loadLibrary();
  const [kidsKey, pagesKey] = [PDFName.of('Kids'), PDFName.of('Pages')];
  const seen = new Set<PDFDict>();

  function mend(entry: PDFObject | undefined, above: PDFDict[], parent?: PDFRef): PDFRef {
    if (seen.size > mostPageEntries) unusual('endless list of pages');
    const found = context.lookup(entry);
    const isThere = found instanceof PDFDict && !above.includes(found);
    let node = isThere ? found : context.obj({ MediaBox: [0, 0, 612, 792], Resources: {} });
    if (seen.has(node)) node = node.clone(context);
    seen.add(node);
    const ref = entry instanceof PDFRef && node === found ? entry : context.register(node);
    if (parent) node.set(PDFName.of('Parent'), parent);

    const kids = node.lookup(kidsKey);
    if (kids instanceof PDFArray) {
      node.set(kidsKey, context.obj(kids.asArray().map((kid) => mend(kid, [...above, node], ref))));
    } else {
      if (!parent) unusual('no pages');
      node.delete(kidsKey);
      node.set(PDFName.of('Type'), PDFName.of('Page'));
    }
    return ref;
  }

  catalog.set(pagesKey, mend(catalog.get(pagesKey), []));
}

/** Writes a PDF anew that is too unusual to be appended to even when repaired. Encryption and signatures are lost. */
export async function rewrite(bytes: Uint8Array) {
  const { PDFArray, PDFDict, PDFDocument, PDFRef, PDFStream } = await loadLibrary();
  const document = await PDFDocument.load(bytes, {
    password: '',
    updateMetadata: false,
    parseSpeed: Infinity,
  });
  const { context } = document;
  await mendPages(document);

  // The library writes every object it holds, also those that nothing refers to any more.
  const reached = new Set<PDFRef>();
  const waiting: unknown[] = Object.values(context.trailerInfo);
  const follow = (values: PDFObject[]) => {
    for (const value of values) waiting.push(value);
  };
  while (waiting.length) {
    const value = waiting.pop();
    if (value instanceof PDFArray) follow(value.asArray());
    else if (value instanceof PDFDict) follow(value.values());
    else if (value instanceof PDFStream) waiting.push(value.dict);
    else if (value instanceof PDFRef && !reached.has(value)) {
      reached.add(value);
      waiting.push(context.lookup(value));
    }
  }
  for (const [ref] of context.enumerateIndirectObjects()) if (!reached.has(ref)) context.delete(ref);

  const saved = await document.save({
    addDefaultPage: false,
    updateFieldAppearances: false,
    objectsPerTick: Infinity,
  });
  return Buffer.from(saved.buffer, saved.byteOffset, saved.length);
}

export async function decodeRareFilters(data: Uint8Array, filters: string[]) {
  const { decodePDFRawStream, PDFContext } = await loadLibrary();
  return Buffer.from(decodePDFRawStream(PDFContext.create().stream(data, { Filter: filters })).decode());
}

/** The colours and opacity of any PNG, at 8 bits each and compressed with Flate. */
export async function convertPng(png: Uint8Array) {
  const { PDFDocument, PDFName, PDFStream } = await loadLibrary();
  const document = await PDFDocument.create();
  const image = await document.embedPng(png);
  await image.embed();
  const colours = document.context.lookup(image.ref, PDFStream);
  const opacity = colours.dict.lookupMaybe(PDFName.of('SMask'), PDFStream);
  return {
    width: image.width,
    height: image.height,
    colours: colours.getContents(),
    opacity: opacity?.getContents(),
  };
}
