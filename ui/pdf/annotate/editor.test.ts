import { describe, expect, test } from 'vitest';
import type { PageChanges } from '#contracts/pdf';
import { EMPTY_PAGE_ANNOTATIONS, type Stroke } from '#core/schemas/annotations';
import { changedPlace, marksOn, strokes, texts } from '../marks/index.ts';
import { AnnotationEditor } from './editor.ts';
import { moverTo } from './other-version.ts';

const a4 = { width: 595, height: 842 };

const stroke = (id: string, color = '#121722', size = 2): Stroke => ({
  id,
  color,
  size,
  points: [{ x: 10, y: 10, pressure: 0.5 }],
  kind: 'ink',
  createdAt: 0,
});

function open() {
  const editor = new AnnotationEditor(new Map());
  const marks = () => marksOn(editor.state.annotations, 1);
  return {
    editor,
    marks,
    drawn: () => marks().strokes.map(({ id }) => id),
    written: () => marks().texts.map(({ text }) => text),
    draw(mark: Stroke) {
      editor.beginStep();
      editor.changePage(1, strokes.add(mark));
    },
    placeBox(size = a4, x = 100) {
      editor.beginStep();
      editor.createText(1, size, { x, y: 100 });
      const field = document.createElement('textarea');
      editor.attachField(field);
      return field;
    },
  };
}

describe('undo', () => {
  test('goes back 50 presses, and a new stroke ends redo', () => {
    const { editor, draw, drawn } = open();
    for (let count = 1; count <= 60; count++) draw(stroke(`${count}`));
    while (editor.state.canUndo) {
      editor.beginStep(); // the press on the button itself
      editor.undo();
    }
    expect(drawn()).toHaveLength(10);

    editor.redo();
    expect(drawn().at(-1)).toBe('11');
    draw(stroke('new'));
    expect(editor.state.canRedo).toBe(false);
  });

  test.each<[string, (page: ReturnType<typeof open>) => void]>([
    [
      'an eraser that meets nothing',
      ({ editor }) => {
        editor.beginStep();
        editor.changePage(1, strokes.remove('absent'));
      },
    ],
    ['a box that is left blank', ({ placeBox }) => placeBox()],
    [
      'a box that is typed in and emptied again',
      ({ editor, placeBox }) => {
        const field = placeBox();
        for (field.value of ['a', ' ']) editor.storeText();
      },
    ],
    [
      'another colour for the stroke',
      ({ editor }) => {
        editor.beginStep();
        editor.select({ page: 1, kind: 'stroke', id: 'only' });
        editor.setColor('#c0392b');
      },
    ],
  ])('is not swallowed by %s', (_, act) => {
    const page = open();
    page.draw(stroke('only'));
    act(page);
    page.editor.beginStep();
    page.editor.undo();
    expect(page.marks()).toEqual({ strokes: [], texts: [], highlights: [] });
    expect(page.editor.state.canUndo).toBe(false);
  });

  test('takes a box away with all its text, and redo brings back the syllable that was being composed', () => {
    const { editor, placeBox, written, marks } = open();
    const field = placeBox();
    editor.beginStep(); // a press on the size control, before any typing
    field.value = '안녕하세';
    editor.storeText();
    editor.amendPage(
      1,
      texts.update(marks().texts[0]?.id ?? '', (box) => ({ ...box, y: 120 })),
    );
    field.value = '안녕하세요';

    editor.beginStep();
    editor.undo();
    expect(written()).toEqual([]);
    editor.redo();
    expect(written()).toEqual(['안녕하세요']);
  });
});

test('an undo that also takes a new colour back shows the writing that goes, on whatever page', () => {
  const { editor, draw } = open();
  const place = (travel: () => void) => {
    const before = editor.content;
    travel();
    return changedPlace(before, editor.content, () => a4);
  };
  editor.beginStep();
  editor.changePage(5, strokes.add(stroke('recoloured')));
  draw(stroke('undone'));
  editor.select({ page: 5, kind: 'stroke', id: 'recoloured' });
  editor.setColor('#c0392b');
  expect(place(() => editor.undo())?.page).toBe(1);
  expect(place(() => editor.redo())?.page).toBe(1);
  expect(place(() => {})).toBeUndefined();
});

test('stored marks that come late lie below what was written meanwhile, and no undo takes them away', () => {
  const editor = new AnnotationEditor(new Map(), [1]);
  const drawn = () => marksOn(editor.state.annotations, 1).strokes.map(({ id }) => id);
  editor.beginStep();
  editor.changePage(1, strokes.add(stroke('early')));
  editor.addStoredPage(1, { ...EMPTY_PAGE_ANNOTATIONS, strokes: [stroke('stored')] });
  expect(drawn()).toEqual(['stored', 'early']);
  editor.undo();
  expect(drawn()).toEqual(['stored']);
  editor.redo();
  expect(drawn()).toEqual(['stored', 'early']);
});

test('undo steps go along with their pages; what was deleted in another program comes back with none, unless it was changed here', () => {
  const { editor, draw } = open();
  const drawn = () =>
    [1, 2].map((page) => marksOn(editor.state.annotations, page).strokes.map(({ id }) => id));
  for (const id of ['deleted there', 'changed here', 'mine']) draw(stroke(id));
  const saved = editor.content;
  editor.beginStep();
  editor.changePage(
    1,
    strokes.update('changed here', (mark) => ({ ...mark, color: '#ff0000' })),
  );
  const deletedMarks = ['deleted there', 'changed here'];
  const changes = { places: [2, 3], moves: [], lostPages: [], deletedMarks, returnedMarks: [] };
  editor.moveTo(moverTo({ changes }, saved, editor.content), []);
  for (const left of [['changed here', 'mine'], ['changed here', 'mine'], ['changed here'], []]) {
    expect(drawn()).toEqual([[], left]);
    editor.undo();
  }
  expect(editor.state.canUndo).toBe(false);
});

test('what another program has brought back is there in each undo step, and never twice', () => {
  const { editor, draw, drawn } = open();
  for (const id of ['erased here', 'mine']) draw(stroke(id));
  editor.beginStep();
  editor.changePage(1, strokes.remove('erased here'));
  const back = { ...EMPTY_PAGE_ANNOTATIONS, strokes: [stroke('back'), stroke('erased here')] };
  const returnedMarks: PageChanges['returnedMarks'] = [[1, back]];
  const changes = { places: [1], moves: [], lostPages: [], deletedMarks: [], returnedMarks };
  editor.moveTo(moverTo({ changes }, new Map(), new Map()), []);
  for (const there of [
    ['back', 'erased here', 'mine'],
    ['back', 'erased here'],
  ]) {
    expect(drawn()).toEqual(there);
    editor.undo();
  }
  expect(editor.state.canUndo).toBe(false);
});

test('what can be redone again, once a new box is emptied, has moved along with its page', () => {
  const { editor, draw, placeBox } = open();
  draw(stroke('undone'));
  editor.undo();
  const field = placeBox();
  field.value = 'a';
  editor.storeText();
  const changes = { places: [2], moves: [], lostPages: [], deletedMarks: [], returnedMarks: [] };
  editor.moveTo(moverTo({ changes }, new Map(), new Map()), []);
  field.value = '';
  editor.storeText();
  editor.finishTextEdit();
  editor.redo();
  expect([1, 2].map((page) => marksOn(editor.state.annotations, page).strokes.length)).toEqual([0, 1]);
});

test.each<[string, (editor: AnnotationEditor) => void]>([
  ['a press elsewhere', (editor) => editor.finishTextEdit()],
  ['another tool', (editor) => editor.chooseTool('pen')],
  ['deselecting', (editor) => editor.deselect()],
  ['a save before closing', (editor) => editor.settle()],
])('%s keeps what the field holds, and no blank box', (_, endTyping) => {
  const { editor, placeBox, written } = open();
  for (const value of ['안', '  ']) {
    placeBox().value = value;
    endTyping(editor);
  }
  expect(written()).toEqual(['안']);
  expect(editor.state).toMatchObject({ isEditing: false, selection: null });
});

test('selecting a second stroke leaves its colour and size, and gives them to the controls', () => {
  const { editor, draw, marks } = open();
  draw(stroke('a', '#111111', 2));
  draw(stroke('b', '#222222', 9));
  editor.select({ page: 1, kind: 'stroke', id: 'a' });
  editor.setColor('#aaaaaa');
  editor.setSize('stroke', 5);
  editor.select({ page: 1, kind: 'stroke', id: 'b' });

  expect(marks().strokes).toMatchObject([
    { color: '#aaaaaa', size: 5 },
    { color: '#222222', size: 9 },
  ]);
  expect(editor.state).toMatchObject({ color: '#222222', strokeSize: 9 });
});

test.each([
  { pageWidth: 595, click: 585, x: 355, width: 240 },
  { pageWidth: 200, click: 50, x: 0, width: 200 },
])('a box placed at $click of $pageWidth stays on the page', ({ pageWidth, click, x, width }) => {
  const { placeBox, marks } = open();
  placeBox({ width: pageWidth, height: 842 }, click);
  expect(marks().texts).toMatchObject([{ x, width }]);
});

test('a box that is opened while it is open keeps taking text', () => {
  const { editor, placeBox, marks, written } = open();
  const field = placeBox();
  field.value = 'a';
  editor.storeText();
  editor.editText(1, marks().texts[0]?.id ?? '');
  field.value = 'ab';
  editor.finishTextEdit();
  expect(written()).toEqual(['ab']);
});
