import { Failure } from '#contracts/failures';
import { CourseSiteView } from '../drelo/index.ts';
import type { Host } from '../host.ts';
import { materialCategories, setMaterialCategory } from '../local/filing/index.ts';
import type { Handlers } from './handlers.ts';

export function dreloHandlers(host: Host) {
  const { sync, notifications, window, desktop, database, files, assistant, requests } = host;
  const site = new CourseSiteView(window);

  async function reveal(sourceId: string, hash?: string): Promise<void> {
    const versions = sync.store.currentSource(sourceId)?.versions ?? [];
    const version = versions.findLast((one) => !hash || one.hash === hash);
    if (!version) throw new Failure('materialUnfinished');
    await desktop.revealFile(files.path('documents', version.path));
  }

  return {
    'drelo:request': {
      status: () => sync.snapshot(),
      connect({ token, remember, siteUrl }) {
        site.close();
        window.send('drelo:site-closed');
        return sync.connect(token, remember, siteUrl);
      },
      async disconnect() {
        if (!(await window.leaveSites())) return sync.snapshot(); // the student stays with what they have written there
        site.close();
        window.send('drelo:site-closed');
        // Signed in to the site, its pages would stay open to whoever comes next.
        await window.forgetSites().catch((error) => console.error('Could not forget the site:', error));
        return sync.disconnect();
      },
      select: ({ ids }) => sync.select(ids).finally(() => notifications.refresh()),
      sync({ force }) {
        sync.start(force);
        return sync.snapshot();
      },
      'set-calendar-ai': ({ enabled }) => sync.setCalendarAI(enabled),
      'set-event-completed': ({ eventId, completed }) => sync.setEventCompleted(eventId, completed),
      async 'open-site'() {
        await site.open(sync.siteUrl);
        return sync.snapshot();
      },
      'close-site'() {
        site.close();
        return sync.snapshot();
      },
      async open({ sourceId, versionHash }) {
        await reveal(sourceId, versionHash);
        return sync.snapshot();
      },
      download: (request) => sync.download(request),
      'convert-office': (request) =>
        requests.run(request.locale, ({ signal }) => sync.convertOffice(request, signal), {
          needsAccount: false,
        }),
      categories: ({ documentIds }) => materialCategories(database, sync.store.sources(), documentIds),
      'set-category': (request) => setMaterialCategory(database, sync.store.sources(), request),
      ask: (request) => requests.run(request.locale, ({ signal }) => assistant.askCourse(request, signal)),
    },
  } satisfies Partial<Handlers>;
}
