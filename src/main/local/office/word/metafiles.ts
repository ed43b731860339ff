/** Each has its kind and its length first. */
function recordsOf(list: Buffer): Buffer[] {
  const records: Buffer[] = [];
  for (let at = 0; at + 8 <= list.length; ) {
    const length = list.readUInt32LE(at + 4);
    if (length < 8) break;
    records.push(list.subarray(at, at + length));
    at += length;
  }
  return records;
}

const COMMENT = 70;
const isNewer = (record: Buffer) =>
  record.readUInt32LE() === COMMENT && record.toString('latin1', 12, 16) === 'EMF+';

const [HEADER, OBJECT] = [0x4001, 0x4008];
const [IMAGE, METAFILE] = [5, 2];
/** Says that the older records show the whole picture too. */
const isDual = (record: Buffer) => record.readUInt16LE() === HEADER && (record.readUInt16LE(2) & 1) === 1;
const isMetafile = (record: Buffer) =>
  record.length >= 20 &&
  record.readUInt16LE() === OBJECT &&
  record.readUInt8(3) === IMAGE &&
  record.readUInt32LE(16) === METAFILE;

/**
 * A formula that was pasted as a picture is in it twice: in older records, and as a metafile in newer ones, which hide in
 * comments. LibreOffice 25.2 takes the newer, and draws its letters so wide that they cover each other.
 */
export function withoutInnerMetafile(picture: Buffer): Buffer {
  const records = recordsOf(picture);
  const newer = records.filter(isNewer).flatMap((comment) => recordsOf(comment.subarray(16)));
  if (!newer.some(isDual) || !newer.some(isMetafile)) return picture;
  const older = records.filter((record) => !isNewer(record));
  const written = Buffer.concat(older);
  written.writeUInt32LE(written.length, 48);
  written.writeUInt32LE(older.length, 52);
  return written;
}
