import { promisify } from 'node:util';
import { deflate, inflateSync } from 'node:zlib';
import { convertPng } from '../format/library.ts';
import { dict, flateStream, type Ref, type Value } from '../format/values.ts';

/** A PNG taken apart as PDF wants it: colours and opacity each on their own, compressed with Flate. */
export interface Picture {
  width: number;
  height: number;
  colours: Uint8Array;
  opacity?: Uint8Array;
  /** The rows still carry PNG's filters. */
  filtered?: boolean;
}

const signatureAndHeader = Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex');
/** 8 bits of red, green, blue and opacity, not interlaced: what a canvas writes. */
const canvasFormat = Buffer.from([8, 6, 0, 0, 0]);
/** Quickly, and on a thread of its own. */
const pack = (pixels: Buffer) => promisify(deflate)(pixels, { level: 3, chunkSize: 1 << 18 });

export async function pictureOf(bytes: Uint8Array): Promise<Picture> {
  const png = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  if (!png.subarray(0, 16).equals(signatureAndHeader)) throw new Error('The annotation image is not a PNG.');
  return png.subarray(24, 29).equals(canvasFormat) ? splitChannels(png) : convertPng(png);
}

/** PNG filters each channel alone and PDF knows the same filters, so no pixel needs to be computed. */
async function splitChannels(png: Buffer): Promise<Picture> {
  const [width, height] = [png.readUInt32BE(16), png.readUInt32BE(20)];
  const chunks: Buffer[] = [];
  for (let at = 8; at + 8 <= png.length; at += png.readUInt32BE(at) + 12) {
    const isData = png.toString('latin1', at + 4, at + 8) === 'IDAT';
    if (isData) chunks.push(png.subarray(at + 8, at + 8 + png.readUInt32BE(at)));
  }
  const length = (1 + width * 4) * height;
  const rows = inflateSync(Buffer.concat(chunks), {
    chunkSize: Math.min(Math.max(length + 1, 1 << 10), 1 << 24),
    maxOutputLength: length,
  });
  if (rows.length < length) throw new Error('The annotation image is incomplete.');

  // In place: the colours never overtake the rows that they are taken from.
  const colours = rows.subarray(0, (1 + width * 3) * height);
  const opacity = Buffer.allocUnsafe((1 + width) * height);
  for (let from = 0, colourAt = 0, opacityAt = 0; from < length; ) {
    const filter = rows[from++] ?? 0;
    colours[colourAt++] = filter;
    opacity[opacityAt++] = filter;
    for (let x = 0; x < width; x++) {
      colours[colourAt++] = rows[from++] ?? 0;
      colours[colourAt++] = rows[from++] ?? 0;
      colours[colourAt++] = rows[from++] ?? 0;
      opacity[opacityAt++] = rows[from++] ?? 0;
    }
  }
  const [packedColours, packedOpacity] = await Promise.all([pack(colours), pack(opacity)]);
  return { width, height, colours: packedColours, opacity: packedOpacity, filtered: true };
}

export function embedPicture(picture: Picture, add: (object: Value) => Ref) {
  const { width, height, colours, opacity, filtered } = picture;
  const image = (data: Uint8Array, channels: 1 | 3, mask?: Ref) =>
    flateStream(
      {
        Type: 'XObject',
        Subtype: 'Image',
        Width: width,
        Height: height,
        BitsPerComponent: 8,
        ColorSpace: channels === 1 ? 'DeviceGray' : 'DeviceRGB',
        ...(filtered && { DecodeParms: dict({ Predictor: 15, Colors: channels, Columns: width }) }),
        ...(mask && { SMask: mask }),
      },
      data,
    );
  return add(image(colours, 3, opacity && add(image(opacity, 1))));
}
