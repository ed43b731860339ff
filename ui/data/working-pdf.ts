import type { PdfRequest } from '#contracts/pdf';
import { mivexLocal } from './bridge.ts';
import { announce } from './events.ts';
import { writeMarks } from './written-marks.ts';

type PageSave = Omit<Extract<PdfRequest, { action: 'save' }>, 'action'>;
type Thumbnail = Omit<Extract<PdfRequest, { action: 'keepThumbnail' }>, 'action'>;

/** The stored PDF of a document, into which the student's marks are written. */
export const workingPdf = {
  async read(id: string) {
    const answer = await mivexLocal().pdf({ action: 'read', id });
    if (answer.changes) announce('desktop:pages-moved', id);
    return answer;
  },
  save: ({ annotations, ...page }: PageSave) =>
    mivexLocal().pdf({ action: 'save', ...page, annotations: writeMarks(annotations) }),
  marks: (id: string, page: number, known?: string) => mivexLocal().pdf({ action: 'marks', id, page, known }),
  warmSave: (page: Omit<PageSave, 'page' | 'annotations'>) =>
    mivexLocal().pdf({ action: 'warmSave', ...page }),
  keptThumbnail: (id: string) => mivexLocal().pdf({ action: 'thumbnail', id }),
  keepThumbnail: (picture: Thumbnail) => mivexLocal().pdf({ action: 'keepThumbnail', ...picture }),
  openInPreview: (id: string) => mivexLocal().pdf({ action: 'open', id }),
  showInFinder: (id: string) => mivexLocal().pdf({ action: 'reveal', id }),
};
