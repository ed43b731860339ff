import { subscribe } from 'node:diagnostics_channel';
import type { Socket } from 'node:net';

/** What a browser does when the machine sleeps, seen from this process: its sockets break, and no new one opens. */
export function machineThatSleeps() {
  const sockets = new Set<Socket>();
  let isAsleep = false;
  subscribe('net.server.socket', (accepted) => {
    const { socket } = accepted as { socket: Socket };
    if (isAsleep) socket.destroy();
    else sockets.add(socket.on('close', () => sockets.delete(socket)));
  });
  return {
    sleep() {
      isAsleep = true;
      for (const socket of sockets) socket.destroy();
    },
    wake() {
      isAsleep = false;
    },
  };
}
