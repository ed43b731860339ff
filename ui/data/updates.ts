import { mivex } from './bridge.ts';

export const checkForUpdate = () => mivex().updates.check();
export const downloadUpdate = () => mivex().updates.download();

/** False when the host will not restart, as when something could not be saved. */
export const restartToUpdate = () => mivex().updates.restart();
