import { Failure } from '#contracts/failures';

/** A file may be changed or moved, or its disk removed, between the student's choice and its turn. */
export async function readChosenFile(file: File): Promise<Uint8Array<ArrayBuffer>> {
  const buffer = await file.arrayBuffer().catch((cause) => {
    throw new Failure('fileVanished', { cause });
  });
  return new Uint8Array(buffer);
}
