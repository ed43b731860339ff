// A screen that opens a document at a page leaves the page here. Without storage it opens where it was left.

const keyOf = (documentId: string) => `mivex:assistant-jump:${documentId}`;

export function requestPageJump(documentId: string, page: number): void {
  try {
    sessionStorage.setItem(keyOf(documentId), String(page));
  } catch {}
}

/** Each request is handed out once. */
export function takePageJump(documentId: string): number | undefined {
  try {
    const page = Number(sessionStorage.getItem(keyOf(documentId)));
    sessionStorage.removeItem(keyOf(documentId));
    return page || undefined;
  } catch {
    return undefined;
  }
}
