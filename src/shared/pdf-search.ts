// The PDF engine trusts a file's cross-reference table: a page that the table misplaces is blank or missing.

/** With this at its end, a file has no table, and the engine looks for every object itself. */
export const NO_TABLE = new TextEncoder().encode('\nstartxref\n0\n%%EOF\n');

interface Engine {
  FPDF_GetPageCount(document: number): number;
  FPDF_GetPageSizeByIndexF(document: number, index: number, size: number): number | boolean;
  FPDF_CloseDocument(document: number): unknown;
}

/**
 * The file lies in the engine's memory with `NO_TABLE` behind it. Returns the length to open: with
 * `NO_TABLE`, unless that finds fewer pages. Encrypted object streams are found only by the file's own table.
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
