import type { Sent } from '#contracts/bridge';
import type { DreloSnapshot } from '#contracts/drelo';
import { text } from '#messages/text';
import { mivexLocal } from './bridge.ts';
import { announce } from './events.ts';
import { Resource, useResource } from './resource.ts';

const notLoaded = text(
  'Could not load your courses. Try again.',
  '수업을 불러오지 못했어요. 다시 시도해 주세요.',
);

export const dreloStatus = new Resource(() => mivexLocal().drelo({ action: 'status' }));

type Change = Exclude<Sent<'drelo:request'>, { action: 'categories' | 'set-category' | 'ask' }>;

/** Asks the host for a change; its answer becomes the status that every screen shows. */
export async function changeDrelo(change: Change): Promise<DreloSnapshot> {
  const state = await mivexLocal().drelo(change);
  dreloStatus.set(state);
  return state;
}

/** The page's one listener for news of the LMS, started with the page. */
export function followDrelo(): void {
  mivexLocal().onDreloChanged(() => {
    dreloStatus.invalidate();
    announce('desktop:library-changed');
  });
  mivexLocal().onDreloSiteClosed(() => announce('desktop:site-closed'));
}

export function useDreloStatus() {
  const { value, error } = useResource(dreloStatus);
  return {
    state: value ?? null,
    error: error ? notLoaded() : null,
    refresh: dreloStatus.invalidate,
  };
}
