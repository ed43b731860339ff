// The slow way for what is rare, through a full PDF library. It is loaded only when such a case comes.
import type { PDFObject, PDFRef } from '@cantoo/pdf-lib';

const loadLibrary = () => import('@cantoo/pdf-lib');

/** Writes a damaged or unusual PDF anew, so that it can be appended to. Encryption and signatures are lost. */
export async function rewrite(bytes: Uint8Array) {
  const { PDFArray, PDFDict, PDFDocument, PDFRef, PDFStream } = await loadLibrary();
  const document = await PDFDocument.load(bytes, {
    password: '',
    updateMetadata: false,
    parseSpeed: Infinity,
  });
  const { context } = document;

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
