// A pass over a large semester in which nothing has changed.
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { throttle } from '../src/main/drelo/index.ts';
import { openSync } from '../test/open-sync.ts';
import { printFigure } from './figure.ts';

const notices: number[] = [];
await using student = await openSync({ changed: throttle(() => notices.push(performance.now())) });

const { lms } = student.outside;
const html =
  '<p>Read <a href="https://library.tarvel.example/book">chapter 4</a> &amp; solve its exercises.</p>';
let id = 10_000;
lms.pageSize = 100;
for (const { lists } of lms.courses) {
  const fill = (list: object[], length: number, more = {}) => {
    while (list.length < length) list.push({ ...list[0], id: id++, ...more });
  };
  fill(lists.announcements, 40, { message: html.repeat(20) });
  fill(lists.assignments, 30, { description: html.repeat(20) });
  fill(lists.discussions, 7);
  fill(lists.files, 60);
}
const { sources } = await student.enrol(lms.courses.length);
const records = `${sources.length} records, ${sources.filter(({ kind }) => kind === 'file').length} of them files`;

const pageCount = () => Number(student.database.db.pragma('page_count', { simple: true }));
const pagesBefore = pageCount();
const delays = monitorEventLoopDelay({ resolution: 1 });
delays.enable();
const start = performance.now();
for (let pass = 0; pass < 100; pass++) await student.pass();
const passTime = (performance.now() - start) / 100;
delays.disable();

const beforeSnapshot = performance.now();
student.sync.snapshot();
const snapshotTime = performance.now() - beforeSnapshot;
const inOneSecond = (from: number) => notices.filter((time) => time >= from && time < from + 1000).length;

printFigure({ name: `a pass over ${records}`, value: passTime, unit: 'ms' });
printFigure({
  name: 'the longest that 100 of them block the host',
  value: delays.max / 1e6,
  limit: 50,
  unit: 'ms',
});
printFigure({
  name: 'notices to the page',
  value: Math.max(...notices.map(inOneSecond)),
  limit: 2,
  unit: '/s',
});
printFigure({
  name: 'growth of the database in 100 passes',
  value: (pageCount() / pagesBefore - 1) * 100,
  limit: 5,
  unit: '%',
});
printFigure({ name: 'the state of all courses, as the page asks for it', value: snapshotTime, unit: 'ms' });
