// The address at which an ordinary browser finds the app, on a machine that other users may share.
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:net';
import { listenLocally } from './local-port.ts';

const form = /^http:\/\/[0-9a-f]{32}\.localhost:(\d+)$/;

/** A browser tries `[::1]` first, so whoever listened there would get its requests. False when somebody does. */
async function listenOnIpv6(server: Server, port: number): Promise<boolean> {
  const twin = createServer({ noDelay: true }, (socket) => server.emit('connection', socket));
  try {
    await once(twin.listen(port, '::1'), 'listening');
    server.once('close', () => twin.close());
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'EADDRINUSE'; // else the machine has no such address
  }
}

/**
 * Listens, and returns the origin. Its name is a secret, since a browser sends a name's cookies to every port
 * of it. The file remembers the origin, so that the page's storage stays while the port is free.
 */
export async function listenAtOwnAddress(server: Server, originFile: string): Promise<string> {
  const [remembered = '', rememberedPort] =
    (existsSync(originFile) && form.exec(readFileSync(originFile, 'utf8'))) || [];
  let port = await listenLocally(server, Number(rememberedPort ?? 0));
  while (!(await listenOnIpv6(server, port))) {
    await once(server.close(), 'close');
    port = await listenLocally(server);
  }
  if (port === Number(rememberedPort)) return remembered;
  // Whoever has taken the old port may have learnt the old name from a tab that was left open.
  const origin = `http://${randomBytes(16).toString('hex')}.localhost:${port}`;
  writeFileSync(originFile, origin, { mode: 0o600 });
  return origin;
}
