import { codeOf } from '#contracts/failures';
import { mivex } from './bridge.ts';
import { leaveForUpdate, readSession, writeSession } from './session.ts';

export const checkForUpdate = () => mivex().updates.check();
export const downloadUpdate = () => mivex().updates.download();

const PLACE = 'place';

/** False when the host will not restart, as when something could not be saved. */
export async function restartToUpdate(): Promise<boolean> {
  writeSession(PLACE, location.pathname + location.search);
  leaveForUpdate(true);
  try {
    const restarts = await mivex().updates.restart();
    if (!restarts) leaveForUpdate(false);
    return restarts;
  } catch (error) {
    // The program may end before its answer arrives.
    if (codeOf(error) !== 'programEnded') leaveForUpdate(false);
    throw error;
  }
}

/** Where the student was when the program restarted into this version. Handed out once. */
export function takePlaceBeforeUpdate(): string | undefined {
  const place = readSession(PLACE);
  writeSession(PLACE, undefined);
  return typeof place === 'string' ? place : undefined;
}
