/** Files that hold nothing but text, such as source code. */
export const plainFileExtension = /\.(?:txt|md|csv|py|java|c|cpp|h|js|ts)$/i;

const MAX_LENGTH = 1_000_000;
/** No character takes more than four bytes. */
const MAX_BYTES = 4 * (MAX_LENGTH + 1);

function decode(bytes: Uint8Array): string {
  const beginning = bytes.subarray(0, MAX_BYTES);
  const mayEndInCharacter = { stream: bytes.length > MAX_BYTES };
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(beginning, mayEndInCharacter);
  } catch {
    // What Windows writes in Korea.
    return new TextDecoder('euc-kr').decode(beginning);
  }
}

/** The text of a plain file. Any other kind has none. */
export function plainFileText(filename: string, bytes: Uint8Array): { text: string; isCut: boolean } {
  const text = plainFileExtension.test(filename) ? decode(bytes) : '';
  return { text: text.slice(0, MAX_LENGTH), isCut: text.length > MAX_LENGTH };
}
