import { Agent } from 'undici';

// A model may think in silence for longer than the five minutes that `fetch` waits by itself.
const dispatcher = new Agent({ headersTimeout: 0, bodyTimeout: 0 });

/** The host's way out. Callers bring their own time limit, and decide where a redirect may take a token. */
export const transport: typeof fetch = (input, init) =>
  fetch(input, { ...init, redirect: 'manual', dispatcher: dispatcher as never });
