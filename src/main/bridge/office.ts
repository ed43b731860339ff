import { Failure } from '#contracts/failures';
import type { Host } from '../host.ts';
import { importOfficeDocument, importPresentation } from '../local/office/index.ts';
import type { Handlers } from './handlers.ts';

export function officeHandlers(host: Host) {
  const { database, files, requests, desktop, window, scheduleAssistantIndex } = host;
  return {
    'office:request': {
      import: (request) =>
        requests
          .run(request.locale, ({ signal }) => importOfficeDocument(host, request, signal), {
            needsAccount: false,
          })
          .finally(scheduleAssistantIndex),
      'import-presentation': (request) =>
        requests
          .run(
            request.locale,
            ({ signal }) =>
              importPresentation(host, request, signal, (progress) =>
                window.send('office:progress', request.importId, progress),
              ),
            { needsAccount: false },
          )
          .finally(scheduleAssistantIndex),
      originals() {
        const originals = database.statement('SELECT document_id FROM office_originals').all();
        return originals.map((original) => String(original.document_id));
      },
      async reveal({ documentId }) {
        const original = database
          .statement('SELECT path FROM office_originals WHERE document_id = ?')
          .get(documentId);
        if (!original) throw new Failure('originalMissing');
        await desktop.revealFile(files.documentPath(String(original.path)));
        return undefined;
      },
    },
  } satisfies Partial<Handlers>;
}
