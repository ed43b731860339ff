import type { PageAnnotations, Stroke, TextBox } from '#core/schemas/annotations';
import { ink } from './ink/index.ts';
import type { EditableKind, MarkStyle } from './kind.ts';
import { textBox } from './text/index.ts';

export type PageChange = (marks: PageAnnotations) => PageAnnotations;

interface Marks {
  strokes: Stroke;
  texts: TextBox;
  highlights: PageAnnotations['highlights'][number];
}

/** The changes of one of a page's lists. */
function listOf<List extends keyof Marks>(list: List) {
  type Mark = Marks[List];
  const read = (marks: { [Name in keyof Marks]: Marks[Name][] }): Mark[] => marks[list];
  const change =
    (update: (all: Mark[]) => Mark[]): PageChange =>
    (marks) => ({ ...marks, [list]: update(read(marks)) });
  return {
    find: (marks: PageAnnotations, id: string) => read(marks).find((mark) => mark.id === id),
    add: (mark: Mark) => change((all) => [...all, mark]),
    update: (id: string, update: (mark: Mark) => Mark) =>
      change((all) => all.map((mark) => (mark.id === id ? update(mark) : mark))),
    remove: (id: string) => change((all) => all.filter((mark) => mark.id !== id)),
    removeWhere: (goes: (mark: Mark) => boolean) => change((all) => all.filter((mark) => !goes(mark))),
  };
}

export const strokes = listOf('strokes');
export const texts = listOf('texts');
export const highlights = listOf('highlights');

const selectable = <List extends keyof Marks>(
  list: ReturnType<typeof listOf<List>>,
  kind: EditableKind<Marks[List]>,
) => ({
  remove: list.remove,
  restyle: (id: string, style: Partial<MarkStyle>) => list.update(id, (mark) => kind.restyle(mark, style)),
  style(marks: PageAnnotations, id: string) {
    const mark = list.find(marks, id);
    return mark && kind.style(mark);
  },
});

export const SELECTABLE_KINDS = {
  stroke: selectable<'strokes'>(strokes, ink),
  text: selectable<'texts'>(texts, textBox),
};
