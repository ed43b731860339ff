import type { ReactElement } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';

/** Typesets what is on no screen, for as long as `use` takes. */
export async function withSheet<Result>(
  content: ReactElement,
  use: (sheet: HTMLElement) => Promise<Result>,
): Promise<Result> {
  const sheet = document.createElement('div');
  const root = createRoot(sheet);
  try {
    flushSync(() => root.render(content));
    return await use(sheet);
  } finally {
    root.unmount();
  }
}
