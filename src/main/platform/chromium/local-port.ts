import { once } from 'node:events';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import type { AddressInfo, Server } from 'node:net';

/** 0 when the file names none. */
export function rememberedPort(file: string): number {
  const port = existsSync(file) ? Number(readFileSync(file, 'utf8')) : 0;
  return Number.isInteger(port) && port > 0 && port < 2 ** 16 ? port : 0;
}

/** Listens on this machine alone: on the port that the file remembers while that is free, or else on any. */
export async function listenLocally(server: Server, portFile?: string): Promise<number> {
  const listen = (port: number) => once(server.listen(port, '127.0.0.1'), 'listening');
  await listen(portFile ? rememberedPort(portFile) : 0).catch(() => listen(0));
  const { port } = server.address() as AddressInfo;
  if (portFile) writeFileSync(portFile, String(port));
  return port;
}
