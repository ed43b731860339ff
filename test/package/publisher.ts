import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { temporaryDirectory } from '../local-backend.ts';

export const newKey = () =>
  generateKeyPairSync('ed25519').privateKey.export({ type: 'pkcs8', format: 'pem' }).toString();

/** A folder as a plain web server gives it out, with its label for packed files, until the test ends. */
export async function serveFolder() {
  const folder = temporaryDirectory();
  const held = new Map<string, Promise<void>>();
  const server = createServer(async ({ url }, response) => {
    const file = join(folder, String(url));
    await held.get(file);
    if (file.endsWith('.gz')) response.setHeader('content-encoding', 'x-gzip');
    if (existsSync(file)) response.end(readFileSync(file));
    else response.writeHead(404).end();
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return {
    folder,
    server,
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** Who asks for this file waits until the returned function is called. */
    hold(file: string): () => void {
      let release = () => {};
      held.set(join(folder, file), new Promise((resolve) => (release = resolve)));
      return release;
    },
  };
}
