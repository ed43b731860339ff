// The window of a student who writes on a lecture, without a browser: its own storage, editor, undo and autosave on the
// host's own store.
import { PDFDocument, type PDFPage } from '@cantoo/pdf-lib';
import { vi } from 'vitest';
import { type AnnotationAppearance, inkStampId, type PdfRequest, pdfRequestSchema } from '#contracts/pdf';
import type { PageAnnotations, Stroke, TextBox } from '#core/schemas/annotations';
import { checked } from '../../src/main/local/checked.ts';
import type { AnnotationEditor } from '../../ui/pdf/annotate/editor.ts';
import type { Editing } from '../../ui/pdf/annotate/stored-editor.ts';
import type { PdfDocument } from '../../ui/pdf/engine/index.ts';
import { appearance, png } from '../pdfs/marks.ts';
import type { openStore } from '../pdfs/store.ts';

type Store = ReturnType<typeof openStore>;
type Point = Record<'x' | 'y', number>;

/** So much faster pass the pauses of the window. */
const HURRY = 25;

const host = vi.hoisted(() => ({
  store: undefined as Store | undefined,
  /** Is called whenever the host has answered, before the window hears of it. */
  answered: (_action: string): void => {},
}));

function store(): Store {
  if (!host.store) throw new Error('The host is dead.');
  return host.store;
}

/** Where a point of a page that is turned or cropped lies on its paper. */
function onPaper(page: PDFPage, { x, y }: Point): string {
  const { x: left, y: bottom, width, height } = page.getCropBox();
  const [right, top] = [left + width, bottom + height];
  const places: Record<number, number[]> = {
    0: [left + x, top - y],
    90: [left + y, bottom + x],
    180: [right - x, bottom + y],
    270: [right - y, top - x],
  };
  return (places[page.getRotation().angle] ?? []).map(Math.round).join(',');
}

interface Viewport {
  doc: ShownPdf;
  page: number;
}

export class ShownPdf {
  readonly bytes: Uint8Array;
  readonly #pages: PDFPage[];

  constructor(bytes: Uint8Array, document: PDFDocument) {
    this.bytes = bytes;
    this.#pages = document.getPages();
  }

  static open = async (bytes: Uint8Array) => new ShownPdf(bytes, await PDFDocument.load(bytes));

  get pageCount() {
    return this.#pages.length;
  }

  /** Each form of a mark has another word. That of a stroke also tells where it lies. */
  wordOf(page: number, mark: Stroke | TextBox): string {
    if ('text' in mark) return mark.text;
    const [shown, point] = [this.#pages[page - 1], mark.points[0]];
    return `s${mark.createdAt}${mark.color}@${shown && point && onPaper(shown, point)}`;
  }

  viewport = (page: number): Viewport => ({ doc: this, page });
  copy = () => this;
  destroy = () => {};
}

const colourOf = (text: string) =>
  [...text].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 251, 7);
const pictureOf = (text: string) => png(8, 8, (x) => [colourOf(text), 0, 90, x * 30]);

function appearancesOf({ doc, page }: Viewport, { strokes, texts }: PageAnnotations): AnnotationAppearance[] {
  const ink = strokes.map((stroke) => doc.wordOf(page, stroke)).join(' ');
  return [
    ...(ink ? [{ ...appearance(inkStampId(page), ink, pictureOf(ink)), kind: 'ink' as const }] : []),
    ...texts.map(({ id, text }) => appearance(id, text, pictureOf(text))),
  ];
}

vi.mock('../../ui/pdf/engine/index.ts', () => ({
  openPdfDocument: ShownPdf.open,
  async fetchPdfDocument(url: string, page: number) {
    const found = await store().pdfs.peek(decodeURIComponent(url.split('/').at(-1) ?? ''), page);
    if (!found) throw new Error('The host must read this file first.');
    const pieces: Uint8Array[] = [];
    for await (const piece of found.bytes) pieces.push(piece);
    host.answered('peek');
    const doc = await ShownPdf.open(Buffer.concat(pieces).subarray(found.openingPageSize));
    return { doc, headers: { 'x-mivex-pdf-state': JSON.stringify(found.state) } };
  },
}));
vi.mock('../../ui/pdf/images/index.ts', () => ({
  outlineAhead: async () => {},
  renderAnnotationAppearances: async (viewport: Viewport, _: number, marks: PageAnnotations) =>
    appearancesOf(viewport, marks),
}));
vi.mock('../../ui/pdf/viewer/index.ts', () => ({ lastPagePreference: { read: () => 1 } }));
vi.mock('../../ui/kit/toast.tsx', () => ({ toast: { info() {}, error() {} } }));
vi.mock('../../ui/data/recent-files.ts', () => ({ recordRecentFile() {} }));
vi.mock('../../ui/data/documents.ts', () => ({
  loadDocumentRecord: async (id: string) => ({
    pageCount: store().database.find('documents', id)?.page_count,
  }),
  storePageCount: async (id: string, page_count: number) =>
    store().database.update('documents', id, { page_count }),
}));

async function pdf(raw: unknown) {
  const request: PdfRequest = checked(pdfRequestSchema, raw);
  const { pdfs } = store();
  if (request.action === 'marks') return pdfs.marks(request);
  if (request.action === 'warmSave') return pdfs.warmSave(request);
  if (request.action !== 'read' && request.action !== 'save') throw new Error(request.action);
  const answer = request.action === 'read' ? pdfs.execute(request) : pdfs.execute(request);
  return answer.finally(() => host.answered(request.action));
}

const { setTimeout: wait } = globalThis;
vi.stubGlobal('setTimeout', (work: () => void, pause = 0) => wait(work, pause / HURRY));
vi.stubGlobal('window', globalThis);
vi.stubGlobal('dispatchEvent', () => true);
vi.stubGlobal('mivexLocal', { pdf });

const { WorkingPdfStorage } = await import('../../ui/pdf/pane/storage.ts');
const { editorOf, startAutosave } = await import('../../ui/pdf/annotate/stored-editor.ts');
const { flushPendingSaves } = await import('../../ui/data/pending-saves.ts');

export const connect = (to: Store | undefined, answered: (action: string) => void): void =>
  void Object.assign(host, { store: to, answered });

export interface StudentWindow {
  editor: AnnotationEditor;
  doc(): ShownPdf;
  /** Also the pages that weren't looked at yet. */
  load(): Promise<void>;
  /** Ends once all is saved and stamped, or has failed. */
  save(): Promise<void>;
  leave(): void;
}

/** `onVersion` is called when the window shows another version of the file. */
export async function openWindow(id: string, onVersion: () => void): Promise<StudentWindow> {
  const left = new AbortController();
  const storage = new WorkingPdfStorage(() => {});
  let editor: AnnotationEditor | undefined;
  let saving: ReturnType<typeof startAutosave> | undefined;
  const editing: Editing = {
    penLifted: async () => editor?.penLifted(),
    noteOtherVersion: async () => saving?.noteOtherVersion(),
  };
  const stored = await storage.openDocument(id, left.signal, editing);
  const shown = (doc: PdfDocument) => doc as unknown as ShownPdf;
  let doc = shown(stored.doc);
  const opened = editorOf(id, stored);
  const autosave = startAutosave(opened, storage, id, {
    onSaved() {},
    showVersion(version, moveMarks) {
      doc = shown(version.doc);
      moveMarks();
      onVersion();
    },
  });
  [editor, saving] = [opened, autosave];
  onVersion();
  const load = async () => {
    for (const page of opened.state.unloadedPages) await autosave.loadPage(page);
  };
  return {
    editor: opened,
    doc: () => doc,
    load,
    async save() {
      for (const wait of [flushPendingSaves, () => storage.stampStoredMarks(), flushPendingSaves, load])
        await wait().catch(() => {}); // what matters is what can be seen then
    },
    leave() {
      left.abort();
      autosave.stop();
    },
  };
}
