import type { Host } from '../host.ts';
import { importOfficeDocument, importPresentation } from '../local/office/index.ts';
import type { Handlers } from './handlers.ts';

/** A close that waits for the page's imports would otherwise give up after some seconds, and speak of lost edits. */
function holdingClose<Result>(window: Host['window'], work: Promise<Result>): Promise<Result> {
  const timer = setInterval(() => window.extendCloseSave(), 5000);
  return work.finally(() => clearInterval(timer));
}

export const officeHandlers = ({
  database,
  files,
  parser,
  office,
  requests,
  desktop,
  window,
  scheduleAssistantIndex,
}: Host) =>
  ({
    async 'office:request'(request) {
      switch (request.action) {
        case 'import':
          return holdingClose(
            window,
            requests.run(request.locale, ({ signal }) =>
              importOfficeDocument({ database, files, parser, office }, request, signal),
            ),
          ).finally(scheduleAssistantIndex);
        case 'import-presentation':
          return holdingClose(
            window,
            requests.run(request.locale, ({ signal }) =>
              importPresentation({ database, files, parser, office }, request, signal),
            ),
          ).finally(scheduleAssistantIndex);
        case 'originals': {
          const originals = database.statement('SELECT document_id FROM office_originals').all();
          return originals.map((original) => String(original.document_id));
        }
        case 'reveal': {
          const original = database
            .statement('SELECT path FROM office_originals WHERE document_id = ?')
            .get(request.documentId);
          if (!original) throw new Error('The original file is unavailable.');
          await desktop.revealFile(files.documentPath(String(original.path)));
          return undefined;
        }
        default:
          return request satisfies never;
      }
    },
  }) satisfies Partial<Handlers>;
