import { once } from 'node:events';
import type { AddressInfo, Server } from 'node:net';

/** Listens on this machine alone: on the wanted port while that is free, or else on any. */
export async function listenLocally(server: Server, wantedPort = 0): Promise<number> {
  const listen = async (port: number) => once(server.listen(port, '127.0.0.1'), 'listening');
  await listen(wantedPort).catch(() => listen(0));
  return (server.address() as AddressInfo).port;
}
