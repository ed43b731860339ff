import { createReadStream } from 'node:fs';
import { type FileHandle, mkdir, open } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream';
import { createGunzip } from 'node:zlib';
import { flushInBackground } from '../local/atomic.ts';

const BLOCK = 512;
const LARGEST_BYTES = 2 ** 30;

interface Entry {
  path: string;
  isFolder: boolean;
  isProgram: boolean;
  size: number;
}

const wrong = (what: string) => new Error(`The archive of the update is wrong: ${what}`);

/** Undefined at the archive's end. Whatever is neither a file nor a folder, and a name that leads elsewhere, fails. */
function readHeader(block: Buffer): Entry | undefined {
  if (!block.some(Boolean)) return;
  const field = (start: number, length: number) =>
    block.toString('utf8', start, start + length).replace(/\0.*$/s, '');
  const octal = (start: number, length: number) => Number.parseInt(field(start, length).trim() || '0', 8);
  const sum = block.reduce((total, byte, place) => total + (place >= 148 && place < 156 ? 32 : byte), 0);
  if (octal(148, 8) !== sum) throw wrong('a damaged header');
  const prefix = field(257, 5) === 'ustar' && field(345, 155);
  const name = `${prefix ? `${prefix}/` : ''}${field(0, 100)}`;
  const kind = field(156, 1);
  const isFolder = kind === '5';
  if (!isFolder && kind !== '0' && kind !== '') throw wrong(`${name} is no plain file`);
  const path = isFolder ? name.replace(/\/$/, '') : name;
  if (path.split('/').some((part) => ['', '.', '..'].includes(part))) throw wrong(`a file named ${name}`);
  const size = octal(124, 12);
  if (!(size >= 0)) throw wrong(`the size of ${name}`);
  return { path, isFolder, isProgram: (octal(100, 8) & 0o100) !== 0, size: isFolder ? 0 : size };
}

/** Gives out a stream's bytes as they are asked for. */
function reader(stream: AsyncIterable<Buffer>) {
  const chunks = stream[Symbol.asyncIterator]();
  let rest: Buffer = Buffer.alloc(0);
  /** As many as there are at once, and at least one. */
  async function some(most: number): Promise<Buffer> {
    while (!rest.length) {
      const { value, done } = await chunks.next();
      if (done) throw wrong('it ends too soon');
      rest = value;
    }
    const part = rest.subarray(0, most);
    rest = rest.subarray(part.length);
    return part;
  }
  return {
    some,
    async exactly(size: number): Promise<Buffer> {
      const parts: Buffer[] = [];
      for (let left = size; left > 0; left -= parts.at(-1)?.length ?? 0) parts.push(await some(left));
      return Buffer.concat(parts);
    },
  };
}

async function flushed(handle: FileHandle, write: () => Promise<void>): Promise<void> {
  try {
    await write();
    await handle.sync();
  } finally {
    await handle.close();
  }
}

/** Unpacks a .tar.gz into a new folder. When it returns, every file and folder is on disk. */
export async function unpack(archive: string, folder: string): Promise<void> {
  const stream = pipeline(createReadStream(archive), createGunzip({ chunkSize: 2 ** 18 }), () => {}); // the reader hears of a failure
  try {
    const bytes = reader(stream);
    const folders = new Set([dirname(folder)]);
    const add = async (path: string) => {
      if (folders.has(path)) return;
      await mkdir(path, { recursive: true });
      for (let made = path; made.startsWith(folder) && !folders.has(made); made = dirname(made))
        folders.add(made);
    };
    await add(folder);
    let total = 0;
    for (
      let entry = readHeader(await bytes.exactly(BLOCK));
      entry;
      entry = readHeader(await bytes.exactly(BLOCK))
    ) {
      const { path, isFolder, isProgram, size } = entry;
      total += size;
      if (total > LARGEST_BYTES) throw wrong('it is too large');
      const target = join(folder, path);
      await add(isFolder ? target : dirname(target));
      if (isFolder) continue;
      const handle = await open(target, 'wx', isProgram ? 0o755 : 0o644);
      await flushed(handle, async () => {
        for (let left = size; left > 0; ) {
          const part = await bytes.some(left);
          await handle.appendFile(part);
          left -= part.length;
        }
      });
      await bytes.exactly((BLOCK - (size % BLOCK)) % BLOCK);
    }
    for (const made of folders) await flushInBackground(made);
  } finally {
    stream.destroy();
  }
}
