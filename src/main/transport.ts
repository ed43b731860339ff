let dispatcher: Promise<unknown> | undefined;

/** The host's way out. Callers bring their own time limit, and decide where a redirect may take a token. */
export const transport: typeof fetch = async (input, init) => {
  // A model may think in silence for longer than the five minutes that `fetch` waits by itself.
  dispatcher ??= import('undici').then(({ Agent }) => new Agent({ headersTimeout: 0, bodyTimeout: 0 }));
  return fetch(input, { ...init, redirect: 'manual', dispatcher: (await dispatcher) as never });
};
