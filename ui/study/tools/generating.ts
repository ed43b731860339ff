// What the flashcards and the practice questions share.
import { toUserMessage } from '#contracts/model-failures';
import type { ServiceFailure } from '#contracts/services';
import * as m from '#messages';
import { isDeleted } from '../../data/documents.ts';
import { trackLongWork } from '../../data/pending-saves.ts';
import { Store } from '../../data/store.ts';
import { hasChatGpt } from '../../kit/chatgpt-gate.ts';
import { toast, toastUnlessShown } from '../../kit/toast.tsx';
import { uploadDocumentPages } from '../../pdf/images/index.ts';
import type { OpenDocumentSource } from '../../pdf/pane/index.ts';
import type { ToolProps } from './inputs.ts';
import { openedSource } from './opened-source.ts';

export type Lecture = Pick<ToolProps, 'userId' | 'documentId'>;
export type SourceRef = ToolProps['sourceRef'];

export interface GeneratingState {
  /** What is being done, while material is being made. */
  progress?: string;
  /** The error of the last load or generation. */
  error?: string;
}

interface Generation {
  /** Gets the pictures of all pages, and calls the service. */
  write(imagePaths: string[]): Promise<{ ok: true } | ServiceFailure>;
  /** Shows what the service has stored. */
  show(): Promise<void>;
  fallback: string;
}

/** A tool's material of one lecture. It outlives the tab, so that a student who returns finds it still at work. */
export class GeneratedMaterial<State extends GeneratingState> extends Store<State> {
  protected readonly lecture: Lecture;

  constructor(lecture: Lecture, state: State) {
    super(state);
    this.lecture = lecture;
  }

  protected report(progress: string | undefined, error?: string): void {
    this.set({ progress, error } as Partial<State>);
  }

  protected async generateFrom(sourceRef: SourceRef, generation: Generation): Promise<void> {
    if (this.state.progress) return;
    this.report(m.study_preparing_pdf()); // it may still be opening
    if (!(await hasChatGpt())) return this.report(undefined);
    const source = await openedSource(sourceRef);
    if (!source) {
      this.report(undefined);
      return void toast.error(m.study_err_open_pdf_first());
    }
    await trackLongWork('writing', this.#generate(source, generation));
  }

  async #generate(source: OpenDocumentSource, { write, show, fallback }: Generation): Promise<void> {
    const count = source.doc.pageCount;
    this.report(count === 1 ? m.study_preparing_slides_one() : m.study_preparing_slides_other({ count }));
    const reportPage = (done: number, total: number) =>
      this.report(m.study_preparing_progress({ done, total }));
    const answer = await source
      .readAnnotations()
      .then((annotations) => uploadDocumentPages({ ...source, ...this.lecture, annotations }, reportPage))
      .then(write)
      .catch((error) => ({ error: toUserMessage(error, fallback) }));
    if ('error' in answer) {
      this.report(undefined, answer.error);
      if (!(await isDeleted(this.lecture.documentId))) await toastUnlessShown(answer.error);
      return;
    }
    await show();
    this.report(undefined, this.state.error);
  }
}

/** Makes one for each lecture, and keeps it for the life of the page. */
export function perLecture<Material>(create: (lecture: Lecture) => Material) {
  const made = new Map<string, Material>();
  return ({ userId, documentId }: Lecture): Material => {
    const material = made.get(documentId) ?? create({ userId, documentId });
    made.set(documentId, material);
    return material;
  };
}
