// What lasts as long as the program runs: through a reload of the page, and through the restart into an update.

const key = 'mivex:session';
let isUpdating = false;
let kept = begin();

function begin(): Record<string, unknown> {
  try {
    // A new window has only what the last one has left for it.
    const stored = sessionStorage.getItem(key) ?? localStorage.getItem(key);
    localStorage.removeItem(key);
    return JSON.parse(stored ?? '{}');
  } catch {
    return {};
  }
}

function write(): void {
  const text = JSON.stringify(kept);
  try {
    sessionStorage.setItem(key, text);
    if (isUpdating) localStorage.setItem(key, text);
    else localStorage.removeItem(key);
  } catch {}
}

/** Unchecked: another version may have written it. */
export const readSession = (name: string): unknown => kept[name];

export function writeSession(name: string, value: unknown): void {
  kept = { ...kept, [name]: value };
  write();
}

/** Leaves everything for the window of the next version, as long as this one is about to end. */
export function leaveForUpdate(ends: boolean): void {
  isUpdating = ends;
  write();
}
