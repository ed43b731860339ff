import type { ConnectDraft } from '#contracts/drelo';
import { mivex } from './bridge.ts';

let draft: ConnectDraft | undefined;

/** What stands in the form that connects the LMS. Undefined while there is none. */
export const readConnectDraft = () => draft;

export function noteConnectDraft(typed: ConnectDraft | undefined): void {
  draft = typed;
}

/** For the page after a reload. The host's memory holds it: a browser writes whatever it keeps to the disk. */
export async function leaveConnectDraft(): Promise<void> {
  await mivex().swapConnectDraft(draft);
}

export async function takeConnectDraft(): Promise<void> {
  draft = await mivex().swapConnectDraft();
}
