import type { Host } from '../host.ts';
import { beginRequest } from '../local/request-context.ts';
import { callService } from '../local/services/index.ts';
import type { Handlers } from './handlers.ts';

export const localHandlers = ({ database, files }: Host) =>
  ({
    'local:query': (query) => database.execute(query),
    'local:files': (request) => files.execute(request),
    async 'local:service'(request) {
      const { context, cleanup } = beginRequest();
      try {
        return await callService(request, context);
      } finally {
        cleanup();
      }
    },
  }) satisfies Partial<Handlers>;
