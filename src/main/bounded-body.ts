/** The body of an outside party's answer. Past `limit` bytes it fails, and the rest is never fetched. */
export async function readBounded(response: Response, limit: number): Promise<Buffer> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of response.body ?? []) {
    size += chunk.length;
    if (size > limit) throw new Error('The answer is too large.');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/** Undefined for what isn't JSON: the parser's own error would quote the text, which may hold a token. */
export async function readBoundedJson(response: Response, limit: number): Promise<unknown> {
  const body = await readBounded(response, limit);
  try {
    return JSON.parse(body.toString());
  } catch {
    return undefined;
  }
}
