import { startTransition } from 'react';
import { createRoot } from 'react-dom/client';
import { EMPTY_PAGE_ANNOTATIONS } from '#core/schemas/annotations';
import { PdfAnnotator, type WorkspaceLink } from '../pdf/annotate/index.ts';
import { openSamplePdf } from '../pdf/engine/index.ts';
import { drawLastLecture, practiceHandwriting, sampleMarks } from '../pdf/pane/index.ts';
import { StudyWorkspace } from './StudyWorkspace.tsx';

/** Soon after, the study tools would come and ask the host for much. */
const LONGEST_MS = 400;

const sampleStorage = {
  openDocument: async () => ({
    title: 'PDF',
    doc: await openSamplePdf(),
    annotations: new Map([[1, sampleMarks()]]),
    unloadedPages: [],
  }),
  loadAnnotations: async () => EMPTY_PAGE_ANNOTATIONS,
  saveAnnotations: async () => {},
  prepareSave() {},
  flushAnnotationSaves() {},
};

/** Opens a sample in the whole window, but where nobody sees, hears or reaches it. */
async function openOutOfSight(signal: AbortSignal): Promise<void> {
  const stage = document.createElement('div');
  stage.inert = true;
  stage.style.cssText = 'position: fixed; inset: 0; display: grid; contain: strict; visibility: hidden';
  document.body.append(stage);
  const root = createRoot(stage);
  await new Promise((resolve) => {
    signal.addEventListener('abort', resolve);
    setTimeout(resolve, LONGEST_MS);
    const renderDocument = (link: WorkspaceLink) => (
      <PdfAnnotator
        {...link}
        storage={sampleStorage}
        documentId=""
        persistPreferences={false}
        renderDocumentView={false}
        onPageDrawn={() => requestAnimationFrame(() => setTimeout(resolve))}
        onBack={() => {}}
      />
    );
    // In slices, between which the page answers the student.
    startTransition(() =>
      root.render(<StudyWorkspace documentId="" userId="" renderDocument={renderDocument} />),
    );
  });
  root.unmount();
  stage.remove();
}

/** Does ahead what the student's first lecture would wait for, until `signal` aborts. */
export async function rehearseReading(signal: AbortSignal): Promise<void> {
  for (const part of [openOutOfSight, drawLastLecture, practiceHandwriting])
    if (!signal.aborted) await part(signal);
}
