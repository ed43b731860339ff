const EMF_MARK = 0x464d4520;
const STRETCH_IN_EMF = 81;
const [STRETCH_IN_WMF, BLIT_IN_WMF] = [0xf43, 0xb41];
const PLACEABLE_WMF = 0x9ac6cdd7;

/**
 * A screenshot may ask for a column or two more than its bitmap has. Office shows nothing there, and the converter a
 * black line. This asks for no more than there is.
 */
export function trimBitmaps(bytes: Uint8Array): Uint8Array {
  const copy = bytes.slice();
  const file = new DataView(copy.buffer);
  const isEmf = file.byteLength > 44 && file.getUint32(40, true) === EMF_MARK;
  const cap = (at: number, size: number, bitmap: number, length: 16 | 32) => {
    if (bitmap + 12 > file.byteLength || file.getUint32(bitmap, true) < 40) return;
    const most = Math.abs(file.getInt32(bitmap + size, true));
    if (length === 32) file.setInt32(at, Math.min(file.getInt32(at, true), most), true);
    else file.setInt16(at, Math.min(file.getInt16(at, true), most), true);
  };

  let record = isEmf || file.getUint32(0, true) !== PLACEABLE_WMF ? 0 : 22;
  if (!isEmf) record += 18;
  while (record + 8 <= file.byteLength) {
    const length = isEmf ? file.getUint32(record + 4, true) : 2 * file.getUint32(record, true);
    if (length < 6 || record + length > file.byteLength) break;
    const kind = isEmf ? file.getUint32(record, true) : file.getUint16(record + 4, true);
    if (isEmf && kind === STRETCH_IN_EMF && length > 80) {
      const bitmap = record + file.getUint32(record + 48, true);
      cap(record + 40, 4, bitmap, 32);
      cap(record + 44, 8, bitmap, 32);
    }
    const corner = { [STRETCH_IN_WMF]: 12, [BLIT_IN_WMF]: 10 }[isEmf ? 0 : kind];
    if (corner && length > 40) {
      const bitmap = record + corner + 16;
      cap(record + corner, 8, bitmap, 16);
      cap(record + corner + 2, 4, bitmap, 16);
    }
    record += length;
  }
  return copy;
}
