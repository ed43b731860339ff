export { DesktopUpdates, type UpdateFeed } from './desktop-updates.ts';
export type { Installation } from './installation.ts';
export { UpdateRestart } from './restart.ts';
export { tellOfCrash } from './tell-of-crash.ts';
export { UpdateWork, updateWork } from './work.ts';
