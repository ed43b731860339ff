// The PDF engine believes a file's table of cross-references: what that misplaces is a blank page, or none.

/** With this at its end, a file has no table, and the engine looks for every object itself. */
export const NO_TABLE = new TextEncoder().encode('\nstartxref\n0\n%%EOF\n');

interface Engine {
  FPDF_GetPageCount(document: number): number;
  FPDF_GetPageSizeByIndexF(document: number, index: number, size: number): number | boolean;
  FPDF_CloseDocument(document: number): unknown;
}

/**
 * How many bytes to open of a file of `size` that has `NO_TABLE` behind it in the engine's memory. A search
 * is better, unless it finds fewer pages: only the table finds packed objects that are encrypted.
 */
export function lengthToOpen(
  engine: Engine,
  { size, scratch, open }: { size: number; scratch: number; open(length: number): number },
): number {
  function pagesFound(length: number): number {
    const document = open(length);
    if (!document) return -1;
    let pages = 0;
    for (let index = engine.FPDF_GetPageCount(document) - 1; index >= 0; index--) {
      if (engine.FPDF_GetPageSizeByIndexF(document, index, scratch)) pages++;
    }
    engine.FPDF_CloseDocument(document);
    return pages;
  }
  const withoutTable = size + NO_TABLE.length;
  return pagesFound(withoutTable) >= Math.max(0, pagesFound(size)) ? withoutTable : size;
}
