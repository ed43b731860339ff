import type { Answer } from '#contracts/bridge';
import type { DreloRequest } from '#contracts/drelo';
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
    if (!version) throw new Error('This file has not finished downloading.');
    await desktop.revealFile(files.path('documents', version.path));
  }

  async function answer(request: DreloRequest): Promise<Answer<'drelo:request'>> {
    switch (request.action) {
      case 'status':
        return sync.snapshot();
      case 'connect':
        site.close();
        window.send('drelo:site-closed');
        return sync.connect(request.token, request.remember, request.siteUrl);
      case 'disconnect':
        return sync.disconnect();
      case 'select':
        return sync.select(request.ids).finally(() => notifications.refresh());
      case 'sync':
        sync.start(request.force);
        return sync.snapshot();
      case 'set-calendar-ai':
        return sync.setCalendarAI(request.enabled);
      case 'set-event-completed':
        return sync.setEventCompleted(request.eventId, request.completed);
      case 'open-site':
        await site.open(sync.siteUrl);
        return sync.snapshot();
      case 'close-site':
        site.close();
        return sync.snapshot();
      case 'open':
        await reveal(request.sourceId, request.versionHash);
        return sync.snapshot();
      case 'download':
        return sync.download(request);
      case 'convert-office':
        return requests.run(request.locale, ({ signal }) => sync.convertOffice(request, signal));
      case 'categories':
        return materialCategories(database, sync.store.sources(), request.documentIds);
      case 'set-category':
        return setMaterialCategory(database, sync.store.sources(), request);
      case 'ask':
        return requests.run(request.locale, ({ signal }) => assistant.askCourse(request, signal));
      default:
        return request satisfies never;
    }
  }

  return { 'drelo:request': answer } satisfies Partial<Handlers>;
}
