import { text } from '#messages/text';
import type { Host } from '../host.ts';
import type { Handlers } from './handlers.ts';

const noImport = text(
  'Importing Word and Hangul files isn’t available yet.',
  'Word와 한글 파일 가져오기는 아직 사용할 수 없어요.',
);

export const officeHandlers = ({ database, files, desktop }: Host) =>
  ({
    async 'office:request'(request) {
      switch (request.action) {
        case 'import':
          throw new Error(noImport({}, { locale: request.locale }));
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
