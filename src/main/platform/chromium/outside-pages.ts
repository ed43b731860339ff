import type { Session } from './browser.ts';
import { proxiedOrigin } from './page-server.ts';
import { openInOwnCopy } from './system-programs.ts';

const isForeign = (url: string) => /^(?:https?|file):/.test(url) && !url.startsWith(`${proxiedOrigin}/`);
const isEmptyWindow = (url: string) => /^\w+:\/\/new-?tab/.test(url);

/**
 * macOS can't tell a browser that runs for us from the student's own copy of it, and may bring ours what they open
 * elsewhere: a link, a file, an empty window. Such a page has no opener. It is closed here, and opened there.
 */
export function passOnOutsidePages(browser: Session): void {
  browser.on('Target.targetCreated', ({ targetInfo: { targetId, openerId, url } }) => {
    if (openerId || !(isForeign(url) || isEmptyWindow(url))) return;
    browser.send('Target.closeTarget', { targetId }).catch(() => {});
    openInOwnCopy(isEmptyWindow(url) ? undefined : url).catch((error) =>
      console.error('Could not pass a page on to the student’s browser:', error),
    );
  });
  const filter = [{ type: 'page' }, { exclude: true }];
  browser.send('Target.setDiscoverTargets', { discover: true, filter }).catch(() => {});
}
