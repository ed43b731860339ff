import { expect } from 'vitest';

/** The name of one of our own stamps, whichever document, save and page it is of. */
export const stampNameOf = (id: string) =>
  expect.stringMatching(new RegExp(`^mivex:[0-9a-f-]{36}:\\d+:\\d+:${id}$`));
