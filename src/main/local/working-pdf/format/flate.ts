import { constants, inflateSync } from 'node:zlib';
import { asNumber, type Dict, unusual } from './values.ts';

/** Far above any table or font; a few kilobytes of a hostile file could otherwise fill the memory. */
const largestStream = 256 * 1024 * 1024;

function predict(filter: number, left: number, up: number, corner: number) {
  if (filter < 4) return [0, left, up, (left + up) >> 1][filter] ?? 0;
  const distance = (byte: number) => Math.abs(left + up - corner - byte);
  if (distance(left) <= distance(up) && distance(left) <= distance(corner)) return left;
  return distance(up) <= distance(corner) ? up : corner;
}

/** Undoes PNG's row filters: each row is led by a byte that names its filter. */
function unfilter(data: Buffer, rowLength: number, pixelLength: number) {
  const plain = Buffer.alloc(Math.floor(data.length / (rowLength + 1)) * rowLength);
  for (let at = 0, from = 0; at < plain.length; ) {
    const filter = data[from++] ?? 0;
    for (let x = 0; x < rowLength; x++, at++) {
      const left = x < pixelLength ? 0 : plain[at - pixelLength];
      const corner = x < pixelLength ? 0 : plain[at - rowLength - pixelLength];
      plain[at] = (data[from++] ?? 0) + predict(filter, left ?? 0, plain[at - rowLength] ?? 0, corner ?? 0);
    }
  }
  return plain;
}

export function inflate(data: Uint8Array, parameters?: Dict) {
  const setting = (key: string, absent: number) => asNumber(parameters?.get(key) ?? absent);
  // Some writers leave out the checksum at the end, and readers do without.
  const inflated = inflateSync(data, { maxOutputLength: largestStream, finishFlush: constants.Z_SYNC_FLUSH });
  if (setting('Predictor', 1) === 1) return inflated;
  if (setting('Predictor', 1) < 10 || setting('BitsPerComponent', 8) !== 8) unusual('unknown predictor');
  const [columns, colors] = [setting('Columns', 1), setting('Colors', 1)];
  if (![columns, colors].every((count) => Number.isInteger(count) && count > 0))
    unusual('impossible predictor');
  return unfilter(inflated, columns * colors, colors);
}
