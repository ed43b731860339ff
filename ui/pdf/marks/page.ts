import {
  type DocumentAnnotations,
  EMPTY_PAGE_ANNOTATIONS,
  type PageAnnotations,
} from '#core/schemas/annotations';
import { boundsOf, cornersOf, type Rect, type Size } from './geometry.ts';
import { highlight } from './highlight/index.ts';
import { ink } from './ink/index.ts';
import type { MarkKind, Paper } from './kind.ts';
import { loadFonts, text } from './text/index.ts';

export const marksOn = (annotations: DocumentAnnotations, page: number) =>
  annotations.get(page) ?? EMPTY_PAGE_ANNOTATIONS;

const ofKind = <Mark>(kind: MarkKind<Mark>, marks: Mark[], page: Size) =>
  marks.map((mark) => ({
    bounds: () => kind.bounds(mark, page),
    draw: (paper: Paper) => kind.draw(paper, mark, page),
  }));

/** The marks of a page from the bottom to the top, ready to be drawn. */
export async function drawingOf({ highlights, strokes, texts }: PageAnnotations, page: Size) {
  await loadFonts(texts);
  const marks = [
    ...ofKind(highlight, highlights, page),
    ...ofKind(ink, strokes, page),
    ...ofKind(text, texts, page),
  ];
  return {
    bounds: (): Rect => boundsOf(marks.flatMap((mark) => cornersOf(mark.bounds()))),
    async draw(paper: Paper) {
      for (const mark of marks) mark.draw(paper);
    },
  };
}

const sameList = <Mark>(one: Mark[], other: Mark[]) =>
  one.length === other.length &&
  one.every((mark, index) => mark === other[index] || JSON.stringify(mark) === JSON.stringify(other[index]));

export const sameMarks = (one: PageAnnotations, other: PageAnnotations) =>
  sameList(one.strokes, other.strokes) &&
  sameList(one.texts, other.texts) &&
  sameList(one.highlights, other.highlights);

/** The pages whose content differs; a page without an entry is an empty one. */
export const changedPages = (before: DocumentAnnotations, after: DocumentAnnotations) =>
  [...new Set([...before.keys(), ...after.keys()])].filter(
    (page) => !sameMarks(marksOn(before, page), marksOn(after, page)),
  );
