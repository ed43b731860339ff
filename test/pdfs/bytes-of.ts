/** Of a PDF as the parser is given it: its bytes, or the file that holds them. */
export const bytesOf = async (pdf: Uint8Array | Blob) =>
  pdf instanceof Blob ? new Uint8Array(await pdf.arrayBuffer()) : pdf;
