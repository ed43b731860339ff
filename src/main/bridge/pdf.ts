import type { Host } from '../host.ts';
import type { Handlers } from './handlers.ts';

export const pdfHandlers = ({ workingPdf, desktop, scheduleAssistantIndex }: Host) =>
  ({
    async 'pdf:request'(request) {
      if (request.action === 'read' || request.action === 'save') {
        return workingPdf.execute(request).finally(scheduleAssistantIndex);
      }
      const path = workingPdf.path(request.id);
      await (request.action === 'open' ? desktop.openPdf(path) : desktop.revealFile(path));
      return { revision: '' };
    },
  }) satisfies Partial<Handlers>;
