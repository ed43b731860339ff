import {
  type DocumentAnnotations,
  EMPTY_PAGE_ANNOTATIONS,
  type PageAnnotations,
} from '#core/schemas/annotations';
import type { Size } from './geometry.ts';
import { highlight } from './highlight/index.ts';
import { ink } from './ink/index.ts';
import type { Paper } from './kind.ts';
import { loadFonts, textBox } from './text/index.ts';

export const marksOn = (annotations: DocumentAnnotations, page: number) =>
  annotations.get(page) ?? EMPTY_PAGE_ANNOTATIONS;

/** From the bottom to the top, as they lie on screen. */
export async function drawMarks(paper: Paper, marks: PageAnnotations, page: Size): Promise<void> {
  await loadFonts(marks.texts);
  for (const mark of marks.highlights) highlight.draw(paper, mark, page);
  for (const mark of marks.strokes) ink.draw(paper, mark, page);
  for (const mark of marks.texts) textBox.draw(paper, mark, page);
}

const sameList = <Mark>(one: Mark[], other: Mark[]) =>
  one.length === other.length &&
  one.every((mark, index) => mark === other[index] || JSON.stringify(mark) === JSON.stringify(other[index]));

export const sameMarks = (one: PageAnnotations, other: PageAnnotations) =>
  one === other ||
  (sameList(one.strokes, other.strokes) &&
    sameList(one.texts, other.texts) &&
    sameList(one.highlights, other.highlights));

/** The pages whose content differs; a page without an entry is an empty one. */
export const changedPages = (before: DocumentAnnotations, after: DocumentAnnotations) =>
  [...new Set([...before.keys(), ...after.keys()])].filter(
    (page) => !sameMarks(marksOn(before, page), marksOn(after, page)),
  );
