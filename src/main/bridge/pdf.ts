import { OPENING_PAGE_HEADER, PDF_STATE_HEADER } from '#contracts/pdf';
import type { Host } from '../host.ts';
import { keepThumbnail, keptThumbnail } from '../local/working-pdf/index.ts';
import type { Handlers } from './handlers.ts';

export const pdfHandlers = ({ workingPdf, database, desktop, window, scheduleAssistantIndex }: Host) =>
  ({
    async 'pdf:request'(request) {
      if (request.action === 'read' || request.action === 'save') {
        const answer = await workingPdf.execute(request).finally(scheduleAssistantIndex);
        if (request.action === 'save') window.extendCloseSave();
        return answer;
      }
      if (request.action === 'expectSave') {
        workingPdf.expectSave(request);
        return null;
      }
      if (request.action === 'marks') {
        scheduleAssistantIndex();
        return workingPdf.marks(request);
      }
      const path = workingPdf.path(request.id);
      if (request.action === 'thumbnail') return keptThumbnail(database, request.id, path);
      if (request.action === 'keepThumbnail') {
        keepThumbnail(database, request);
        return null;
      }
      await (request.action === 'open' ? desktop.openPdf(path) : desktop.revealFile(path));
      return { revision: '' };
    },
  }) satisfies Partial<Handlers>;

/** Without content, the page asks for a read, which adopts the file or says what is wrong with it. */
export async function servePdf(
  { workingPdf, scheduleAssistantIndex }: Host,
  id: string,
  page: number,
): Promise<Response> {
  scheduleAssistantIndex(); // which puts off a warm-up that was about to begin
  const file = await workingPdf.peek(id, page).catch(() => undefined);
  if (!file) return new Response(null, { status: 204, headers: { 'cache-control': 'no-store' } });
  const { state, size, openingPageSize, bytes } = file;
  return new Response(ReadableStream.from(bytes), {
    headers: {
      'content-type': 'application/octet-stream',
      'content-length': String(size),
      'cache-control': 'no-store',
      [PDF_STATE_HEADER]: JSON.stringify(state),
      [OPENING_PAGE_HEADER]: String(openingPageSize),
    },
  });
}
