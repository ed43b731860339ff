import type { Host } from '../host.ts';
import { importOfficeDocument, importPresentation } from '../local/office/index.ts';
import type { Handlers } from './handlers.ts';

export const officeHandlers = ({
  database,
  files,
  parser,
  office,
  requests,
  desktop,
  scheduleAssistantIndex,
}: Host) =>
  ({
    async 'office:request'(request) {
      switch (request.action) {
        case 'import':
          return requests
            .run(request.locale, ({ signal }) =>
              importOfficeDocument({ database, files, parser, office }, request, signal),
            )
            .finally(scheduleAssistantIndex);
        case 'import-presentation':
          return requests
            .run(request.locale, ({ signal }) =>
              importPresentation({ database, files, parser, office }, request, signal),
            )
            .finally(scheduleAssistantIndex);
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
