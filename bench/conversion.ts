// From the choice of a file to its card in the library.
import * as deck from '../test/documents/deck.ts';
import { report } from '../test/documents/hangul.ts';
import { openLibrary } from '../test/open-library.ts';
import { measuredSemester, openWindow } from '../test/open-window.ts';
import { median, printFigure } from './figure.ts';

const sentence = '정렬된 배열에서 이진 탐색은 O(log n)번 비교한다 (binary search, 3.2절). ';

await using app = await openWindow(measuredSemester);
const library = await openLibrary(app);

const photo = await app.page.screenshot({ type: 'jpeg' });
/**
 * Slides 1, 6, 11, 16, 21 and 26 get the chart, as index % 5 is 0 there, and the other 24 get the
 * picture. All of them refer to one photo and one chart file.
 */
const slides = Array.from({ length: 30 }, (_, index): deck.Slide => {
  const paragraphs = `<a:p>${deck.run(sentence)}</a:p>`.repeat(5);
  const beside: deck.Box = [560, 140, 360, 300];
  return {
    shapes:
      deck.textBox(deck.run(`${index + 1}. 탐색`)) +
      deck.shape([40, 110, 500, 400], { paragraphs }) +
      (index % 5 ? deck.picture(beside, 'r:embed="photo"') : deck.chart(beside, 'bars')),
    links: { photo: ['image', '../media/photo.jpg'], bars: ['chart', '../charts/chart1.xml'] },
  };
});
const lecture = await deck.deckFile(slides, {
  'media/photo.jpg': photo,
  'charts/chart1.xml': deck.chartXml('barChart', [3, 1, 4, 1, 5]),
});

/** The first time also loads the converter, so it is reported by itself. */
async function measure(name: string, extension: string, bytes: Uint8Array, limit: number) {
  const seconds: number[] = [];
  // Four conversions: the first is printed alone, and the median of the other three is the second
  // smallest.
  while (seconds.length < 4) {
    // Each run has a title of its own, such as pptx 0 and pptx 1. With a repeated one, the wait
    // below would end at once on the card of the run before.
    const title = `${extension} ${seconds.length}`;
    // The clock runs here and not in the page, so it covers handing over the file as well as the
    // wait for its card.
    const start = performance.now();
    await library.pick({ [`${title}.${extension}`]: bytes });
    await app.page.waitForFunction(
      (title) =>
        [...document.querySelectorAll('[data-library-title]')].some((each) => each.textContent === title),
      title,
    );
    seconds.push((performance.now() - start) / 1000);
  }
  const [first = 0, ...later] = seconds;
  printFigure({ name: `${name}, the first after a start`, value: first, limit, unit: 's' });
  printFigure({ name, value: median(later), limit, unit: 's' });
}

await measure('a deck of 30 slides with text, pictures and charts', 'pptx', lecture, 6);
await measure('a Hangul file of 10 full pages', 'hwp', report(sentence.repeat(4), 10).exportHwp(), 3);
