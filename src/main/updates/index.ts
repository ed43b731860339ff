export { DesktopUpdates, type UpdateFeed } from './desktop-updates.ts';
export { UpdateRestart } from './restart.ts';
export { UpdateWork, updateWork } from './work.ts';
