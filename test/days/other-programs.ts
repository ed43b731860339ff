// What other programs do to a lecture: each makes another version of the file, and tells what has become of its pages.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { degrees, PDFArray, PDFDict, PDFDocument, PDFHexString, PDFName, PDFString } from '@cantoo/pdf-lib';
import { textPdf } from '../pdfs/index.ts';
import type { Chance } from './chance.ts';

/** A page stays the same wherever it is moved, and when it comes back. */
export interface Page {
  /** What is printed on it. A copy has the same. */
  text: string;
  /** What the student has written on it, a word for each mark. */
  marks: Set<string>;
  /** The marks that may be there or not, as long as window and file agree. */
  unsure: Set<string>;
  /** Until the window has shown it: then it has its own marks. */
  copyOf?: Page;
}

/** A page in one version of the file. */
interface Sheet {
  page: Page;
  /** Other programs' notes on it. */
  notes: string[];
  /** The student's marks that were deleted there. */
  deleted: string[];
}

export interface Version {
  pdf: Uint8Array;
  sheets: Sheet[];
}

export type Edit = (version: Version, chance: Chance) => Promise<Version>;

/** Two of a day are never the same. */
const newName = (kind: string, chance: Chance) => `${kind}${chance.below(1e9)}`;

const blankPage = (text: string): Sheet => ({
  page: { text, marks: new Set(), unsure: new Set() },
  notes: [],
  deleted: [],
});

export async function newLecture(pages: number): Promise<Version> {
  const texts = Array.from({ length: pages }, (_, index) => `Slide ${index + 1}`);
  return { pdf: await textPdf(...texts.map((text) => ({ lines: [text] }))), sheets: texts.map(blankPage) };
}

const editing =
  (edit: (document: PDFDocument, sheets: Sheet[], chance: Chance) => unknown): Edit =>
  async ({ pdf, sheets }, chance) => {
    const document = await PDFDocument.load(pdf);
    const changed = sheets.map((sheet) => ({ ...sheet }));
    await edit(document, changed, chance);
    return { pdf: await document.save({ useObjectStreams: chance.is(0.5) }), sheets: changed };
  };

function textIn(annotation: PDFDict): string {
  const text = annotation.lookup(PDFName.of('Contents'));
  return text instanceof PDFHexString || text instanceof PDFString ? text.decodeText() : '';
}

/** Of two pages that look alike, no one could say which is gone. */
const isOnly = ({ page }: Sheet, sheets: Sheet[]) =>
  sheets.filter(({ page: { text } }) => text === page.text).length === 1;

const add = editing((document, sheets, chance) => {
  const [index, sheet] = chance.pick([...sheets.entries()]);
  const note = newName('note', chance);
  const annotation = {
    Type: 'Annot',
    Subtype: 'Text',
    Rect: [80, 80, 90, 90],
    Contents: PDFHexString.fromText(note),
  };
  document.getPage(index).node.addAnnot(document.context.register(document.context.obj(annotation)));
  sheet.notes = [...sheet.notes, note];
});

const remove = editing((document, sheets, chance) => {
  const [index, sheet] = chance.pick([...sheets.entries()]);
  if (sheets.length < 3 || !isOnly(sheet, sheets)) return;
  document.removePage(index);
  sheets.splice(index, 1);
});

const insert = editing(async (document, sheets, chance) => {
  const text = newName('Extra ', chance);
  const [page] = await document.copyPages(await PDFDocument.load(await textPdf({ lines: [text] })), [0]);
  const at = chance.below(sheets.length + 1);
  document.insertPage(at, page);
  sheets.splice(at, 0, blankPage(text));
});

const move = editing((document, sheets, chance) => {
  const [from, to] = [chance.below(sheets.length), chance.below(sheets.length)];
  const page = document.getPage(from);
  document.removePage(from);
  document.context.assign(page.ref, page.node);
  document.insertPage(to, page);
  sheets.splice(to, 0, ...sheets.splice(from, 1));
});

const copy = editing(async (document, sheets, chance) => {
  const [index, sheet] = chance.pick([...sheets.entries()]);
  if (!isOnly(sheet, sheets)) return;
  const [page] = await document.copyPages(document, [index]);
  document.insertPage(index + 1, page);
  const { page: copyOf } = sheet;
  sheets.splice(index + 1, 0, { ...sheet, page: { ...blankPage(copyOf.text).page, copyOf } });
});

const turn = editing((document, sheets, chance) => {
  const page = document.getPage(chance.below(sheets.length));
  page.setRotation(degrees((page.getRotation().angle + 90) % 360));
});

const crop = editing((document, sheets, chance) => {
  const page = document.getPage(chance.below(sheets.length));
  const { x, y, width, height } = page.getCropBox();
  if (width > 300) page.setCropBox(x + 10, y + 20, width - 30, height - 25);
});

const deleteStamp = editing((document, sheets, chance) => {
  const [index, sheet] = chance.pick([...sheets.entries()]);
  const annotations = document.getPage(index).node.Annots() ?? PDFArray.withContext(document.context);
  if (!annotations.size()) return;
  const at = chance.below(annotations.size());
  const words = textIn(annotations.lookup(at, PDFDict)).split(' ');
  annotations.remove(at);
  sheet.notes = sheet.notes.filter((note) => !words.includes(note));
  sheet.deleted = [...sheet.deleted, ...words];
});

const dropNames = editing((document) => {
  for (const [, object] of document.context.enumerateIndirectObjects())
    if (object instanceof PDFDict) object.delete(PDFName.of('NM'));
});

/** Where the program isn't installed, the version stays as it is. */
const writtenBy =
  (command: string, argumentsFor: (from: string, to: string) => string[]): Edit =>
  async ({ pdf, sheets }) => {
    const folder = mkdtempSync(join(tmpdir(), 'other-program-'));
    const [from, to] = [join(folder, 'from.pdf'), join(folder, 'to.pdf')];
    try {
      writeFileSync(from, pdf);
      execFileSync(command, argumentsFor(from, to), { stdio: 'pipe' });
      return { pdf: readFileSync(to), sheets };
    } catch (error) {
      const { code, status } = error as NodeJS.ErrnoException & { status?: number };
      if (status === 3) return { pdf: readFileSync(to), sheets }; // qpdf's warnings
      if (code !== 'ENOENT') throw error;
      return { pdf, sheets };
    } finally {
      rmSync(folder, { recursive: true });
    }
  };

/** Draws the stamps into their pages. Notes without a picture are lost. */
const flatten: Edit = async (version, chance) => {
  const draw = writtenBy('qpdf', (from, to) => ['--flatten-annotations=all', from, to]);
  const { pdf, sheets } = await draw(version, chance);
  return { pdf, sheets: sheets.map((sheet) => ({ ...sheet, notes: [] })) };
};

export const edits = {
  add,
  remove,
  insert,
  move,
  copy,
  turn,
  crop,
  deleteStamp,
  dropNames,
  qpdf: writtenBy('qpdf', (from, to) => ['--object-streams=generate', from, to]),
  linearize: writtenBy('qpdf', (from, to) => ['--linearize', from, to]),
  flatten,
  mutool: writtenBy('mutool', (from, to) => ['clean', '-gggg', from, to]),
  ghostscript: writtenBy('gs', (from, to) => ['-q', '-sDEVICE=pdfwrite', '-o', to, from]),
  pdftk: writtenBy('pdftk', (from, to) => [from, 'output', to]),
} satisfies Record<string, Edit>;
