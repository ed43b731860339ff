const plainFileExtension = /\.(?:txt|md|csv|py|java|c|cpp|h|js|ts)$/i;
const MAX_LENGTH = 1_000_000;
/** No character takes more, so nothing beyond is decoded. */
const MAX_BYTES = MAX_LENGTH * 4;

/** The text of a file that holds nothing else, such as source code. Undefined for all other kinds. */
export function plainFileText(filename: string, bytes: Uint8Array): string | undefined {
  if (!plainFileExtension.test(filename)) return undefined;
  const beginning = bytes.subarray(0, MAX_BYTES);
  const mayEndInCharacter = { stream: bytes.length > MAX_BYTES };
  try {
    return new TextDecoder('utf-8', { fatal: true })
      .decode(beginning, mayEndInCharacter)
      .slice(0, MAX_LENGTH);
  } catch {
    // What Windows writes in Korea.
    return new TextDecoder('euc-kr').decode(beginning).slice(0, MAX_LENGTH);
  }
}
