// Another program turns, crops or scales a page on which the student is writing.
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { degrees, PDFDocument, PDFName, type PDFPage, rgb } from '@cantoo/pdf-lib';
import { expect, onTestFinished, test } from 'vitest';
import { type AnnotationAppearance, inkStampId, isConflict } from '#contracts/pdf';
import type { PageAnnotations } from '#core/schemas/annotations';
import { appearance, png } from '../../../../test/pdfs/marks.ts';
import { lookAt } from '../../../../test/pdfs/other-reader.ts';
import { openStore } from '../../../../test/pdfs/store.ts';

const RED = '#ff0000';

/** A red word of 40 by 20 points, a third from the left and top of the second page. */
async function lectureWithRedWord() {
  const document = await PDFDocument.create();
  document.addPage([400, 300]).drawText('First');
  // PDF measures from the bottom: the word's upper edge is at 180 + 20 = 200, which is 100 below
  // the top of a page 300 high. Hence marks(100, 100) for the page as it is.
  document.addPage([400, 300]).drawRectangle({ x: 100, y: 180, width: 40, height: 20, color: rgb(1, 0, 0) });
  return document.save();
}

/** A line through the word, a highlight over it, and a note on it. The word begins so far from the left and the top. */
const marks = (left: number, top: number): PageAnnotations => ({
  strokes: [
    {
      id: 'line',
      color: '#121722',
      size: 2,
      kind: 'ink',
      createdAt: 0,
      points: [2, 38].map((x) => ({ x: left + x, y: top + 10, pressure: 0.5 })),
    },
  ],
  texts: [{ id: 'note', x: left + 10, y: top + 10, color: 'red', fontSize: 16, text: 'hi' }],
  highlights: [
    {
      id: 'highlight',
      text: 'red',
      color: 'yellow',
      createdAt: 0,
      rects: [{ x: left + 2, y: top + 2, width: 36, height: 16 }],
    },
  ],
});

/** Its stamp has two pixels to a point, as on any page of usual size. */
const earlierNote = {
  annotations: {
    strokes: [],
    texts: [{ id: 'earlier', x: 200, y: 190, color: 'blue', fontSize: 16, text: 'soon deleted' }],
    highlights: [],
  },
  appearances: [
    {
      ...appearance(
        'earlier',
        'soon deleted',
        png(160, 40, () => [0, 0, 255, 255]),
      ),
      rect: [200, 100, 280, 120],
      matrix: [80, 0, 0, 20, 200, 100],
    } satisfies AnnotationAppearance,
  ],
};

const turn = (angle: number) => (page: PDFPage) => page.setRotation(degrees(angle));
/**
 * The box spans 60 to 260 across and 90 to 240 upwards. The word then begins 100 - 60 = 40 from
 * the left and 240 - 200 = 40 from the top, hence marks(40, 40).
 */
const crop = (page: PDFPage) => page.setCropBox(60, 90, 200, 150);

function turnAndInsert(page: PDFPage) {
  turn(90)(page);
  // The blank page goes in front, so the lecture's second page becomes its third.
  page.doc.insertPage(0);
}

/** As where a program splits a page into its halves. */
function copyPart(page: PDFPage) {
  const part = page.doc.addPage();
  // The copy takes over the page's entries, its content and annotations included. The crop box is
  // set afterwards, on the copy alone.
  for (const [key, value] of page.node.entries()) part.node.set(key, value);
  crop(part);
}

/** Some programs write every page's content anew, and this one into a space that is turned. It looks as before. */
function writeAnew(page: PDFPage) {
  page.setMediaBox(0, 0, 300, 400);
  page.setRotation(degrees(90));
  // Turned by 90 degrees, a point's height becomes its distance from the left, and its x the
  // distance from the top. This rectangle, 100 to 120 across and 100 to 140 upwards, therefore
  // shows at left 100 and top 100, 40 wide and 20 high, like the old one.
  const content = page.doc.context.stream('1 0 0 rg 100 100 20 40 re f');
  page.node.set(PDFName.of('Contents'), page.doc.context.register(content));
}

function writeAnewAlone(page: PDFPage) {
  writeAnew(page);
  page.doc.removePage(0);
}

async function openLecture() {
  const userData = mkdtempSync(join(tmpdir(), 'turned-pages-'));
  const { pdfs, database, addDocument, close } = openStore(userData);
  onTestFinished(async () => {
    // The store is closed before its folder is deleted.
    await close();
    rmSync(userData, { recursive: true });
  });
  const id = addDocument(await lectureWithRedWord(), 2);
  const path = pdfs.path(id);

  // Writes straight to the stored file, past the store, as another program would. Index 1 is the
  // second page at the time of the edit.
  async function changeElsewhere(edit: (page: PDFPage) => void) {
    const document = await PDFDocument.load(readFileSync(path));
    edit(document.getPage(1));
    writeFileSync(path, await document.save());
  }

  /** All marks, on whatever page they are. */
  function expectAtWord() {
    // The filter leaves out earlierNote, which has no strokes. With no matching row this loop
    // checks nothing, so the tests also count the rows.
    for (const row of database.rows('annotations', "WHERE strokes <> '[]'")) {
      const { strokes, texts, highlights, page_no } = row as unknown as PageAnnotations & { page_no: number };
      const { colourAt, picture } = lookAt(readFileSync(path), page_no);
      // Marks are measured from the top, but colourAt takes rows from the bottom. On a page 300
      // high, y = 110 is row 300 - 1 - 110 = 189.
      const colourUnder = ({ x, y }: { x: number; y: number }) =>
        colourAt(Math.floor(x), picture.height - 1 - Math.floor(y));
      // Two opposite corners of a highlight are enough: they lie 2 points inside the word's edges,
      // so a small shift or a wrong turn leaves the red.
      const corners = highlights.flatMap(({ rects }) =>
        rects.flatMap(({ x, y, width, height }) => [
          { x, y },
          { x: x + width, y: y + height },
        ]),
      );
      // A note is probed ten points to the right of its start. On the unchanged page that is the
      // word's centre, 20 from its left and 10 from its top.
      const middles = texts.map(({ x, y }) => ({ x: x + 10, y }));
      const points = [...strokes.flatMap((stroke) => stroke.points), ...corners, ...middles];
      // Comparing whole lists shows in a failure which of the points missed the word.
      expect(points.map(colourUnder)).toEqual(points.map(() => RED));
    }
  }
  return { pdfs, database, id, path, changeElsewhere, expectAtWord };
}

// The optional third item is an edit that the store has already read before the page changes
// again, so the marks are placed for that earlier look.
test.each<[string, (page: PDFPage) => void, ((page: PDFPage) => void)?]>([
  ['turned to the right', turn(90)],
  ['turned upside down', turn(180)],
  ['turned to the left', turn(-90)],
  ['cropped', crop],
  ['there twice, once cropped', copyPart],
  ['turned, and now the third', turnAndInsert],
  ['written anew', writeAnew],
  ['written anew, and now the first', writeAnewAlone],
  ['larger', (page) => page.scale(1.5, 1.5)],
  ['turned after the student has seen it cropped', turn(90), crop],
])('marks stay at their words on a page that is %s', async (_, change, earlier) => {
  const { pdfs, database, id, changeElsewhere, expectAtWord } = await openLecture();
  let { revision } = await pdfs.execute({ action: 'read', id });
  const save = (saved: { annotations: PageAnnotations; appearances: AnnotationAppearance[] }) =>
    pdfs.execute({ action: 'save', id, revision, page: 2, ...saved });
  ({ revision } = await save(earlierNote));

  if (earlier) {
    await changeElsewhere(earlier);
    // Reading again gives the revision of the edited file. Without it, the later save would be
    // based on the page before that edit.
    ({ revision } = await pdfs.execute({ action: 'read', id }));
  }
  await changeElsewhere(change);
  // The revision is from before the last change, so the save must be refused as a conflict. The
  // marks are nevertheless expected in the database after the next read.
  await expect(
    save({ annotations: earlier ? marks(40, 40) : marks(100, 100), appearances: [] }),
  ).rejects.toSatisfy(isConflict);
  await pdfs.execute({ action: 'read', id });

  expectAtWord();
  // The split page is there twice and shows the word both times, so both copies get the marks.
  // Every other change leaves one page with them.
  expect(database.rows('annotations', "WHERE strokes <> '[]'")).toHaveLength(change === copyPart ? 2 : 1);
});

/** Whoever deletes all annotations there. */
const removeStamps = (page: PDFPage) => page.node.delete(PDFName.of('Annots'));

/**
 * Both changes arrive in one edit, so the store meets them in a single read. The case with two
 * separate edits has a read in between.
 */
function removeAndTurn(page: PDFPage) {
  removeStamps(page);
  turn(90)(page);
}

// The list holds edits made one after the other, with a read after each. The optional last edit is
// applied to the file that was brought back.
test.each<[string, ((page: PDFPage) => void)[], ((page: PDFPage) => void)?]>([
  ['was turned meanwhile, and is turned back', [removeStamps, turn(90)]],
  ['was turned with them, and is turned back', [removeAndTurn]],
  ['was turned meanwhile, and stays so', [removeStamps, turn(90)], turn(90)],
  ['is turned only then', [removeStamps], turn(-90)],
])(
  'marks that were deleted and brought back elsewhere are at their words on a page that %s',
  async (_, changes, change) => {
    const { pdfs, database, id, path, changeElsewhere, expectAtWord } = await openLecture();
    const written = {
      annotations: marks(100, 100),
      appearances: [appearance(inkStampId(2), 'red'), appearance('note', 'hi')],
    };
    let { revision } = await pdfs.execute({ action: 'read', id });
    ({ revision } = await pdfs.execute({ action: 'save', id, revision, page: 2, ...written }));
    // By its stamp, a version that was written anew tells that it has seen the last save.
    await pdfs.execute({ action: 'save', id, revision, page: 1, ...earlierNote });
    // This copy holds both saves and the unturned page. Writing it back later undoes every edit in
    // the list at once.
    const before = readFileSync(path);
    for (const edit of changes) {
      await changeElsewhere(edit);
      await pdfs.execute({ action: 'read', id });
    }
    // Without their stamps the marks must be gone from the database, or their return below would
    // prove nothing.
    expect(database.rows('annotations', "WHERE strokes <> '[]'")).toEqual([]);
    writeFileSync(path, before);
    if (change) await changeElsewhere(change);
    await pdfs.execute({ action: 'read', id });
    expectAtWord();
    // One row must hold strokes and texts together, so the marks came back complete and on a
    // single page. The note on page 1 doesn't count, as it has no strokes.
    expect(database.rows('annotations', "WHERE strokes <> '[]' AND texts <> '[]'")).toHaveLength(1);
  },
);
