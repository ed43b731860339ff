// What the assistant reads, in a library of 600 lectures and with a year of conversations.
import { randomUUID } from 'node:crypto';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { Conversations } from '../src/main/assistant/conversations.ts';
import { localAssistantSources, retrieve, TextIndex } from '../src/main/assistant/sources/index.ts';
import { TutorHistory } from '../src/main/assistant/tutor/history.ts';
import { LocalDatabase } from '../src/main/local/database/index.ts';
import { LocalFiles } from '../src/main/local/files.ts';
import { findKnownLinks } from '../src/main/local/known-links.ts';
import { openSources } from '../test/open-sources.ts';
import { semesterFolder } from '../test/stand-ins/semester.ts';
import { median, printFigure } from './figure.ts';

/** English and Korean prose with formulas, as the demo's lectures have it. */
const prose = readdirSync(`${semesterFolder}/knowledge`)
  .map((name) => readFileSync(`${semesterFolder}/knowledge/${name}`, 'utf8'))
  .join(' ')
  .replace(/["{}\s]+/g, ' ');
let position = 0;
/**
 * Steps on by 7,919 characters per call, so neighbouring texts differ. The remainder keeps the
 * start below prose.length - length, so a slice has its full length; the prose must be longer than
 * that. With 100,000 characters and a length of 1,500, the starts go 7,919, 15,838 and so on to
 * 95,028, and then wrap to 4,447.
 */
function nextText(length: number): string {
  position = (position + 7919) % (prose.length - length);
  return prose.slice(position, position + length);
}

/**
 * The median of nine runs is the fifth smallest, so up to four slow ones, such as the first, don't
 * decide the figure. Awaiting the work lets synchronous and asynchronous calls share this.
 */
async function measure(name: string, limit: number, work: () => unknown) {
  const times = [];
  for (let run = 0; run < 9; run++) {
    const start = performance.now();
    await work();
    times.push(performance.now() - start);
  }
  printFigure({ name, value: median(times), limit, unit: 'ms' });
}

const userData = mkdtempSync(join(tmpdir(), 'mivex-bench-'));
const database = new LocalDatabase(userData);
const files = new LocalFiles(join(userData, 'files'), database.userId);
const { parts, semester, addCourse, addLecture } = openSources({ database, files });
const course_id = addCourse('Signals and Systems', true);
for (let lecture = 1; lecture <= 600; lecture++) {
  addLecture(
    Array.from({ length: 10 }, () => nextText(1500)),
    { course_id, title: `Week ${lecture}` },
  );
}
// Done before any clock starts, so the search and the later looks are timed after one full
// warm-up.
await parts.textIndex.warm();
const sources = await localAssistantSources(parts, semester, new AbortController().signal);

const question =
  'How does the impulse response of a linear system relate to convolution, and 해시 충돌은 어떻게 해결해?';
await measure('searching 6,000 pages of 1,500 characters', 50, () => retrieve(question, sources));
// A new index for each run starts without what parts.textIndex holds in memory, though it works on
// the same parts.
await measure('the warm-up’s look at 600 indexed files, first after a start', 25, () =>
  new TextIndex(parts).warm(),
);
await measure('each later look', 25, () => parts.textIndex.warm());

const conversations = new Conversations(database);
const keys = Array.from({ length: 150 }, () => `course:${course_id}:${randomUUID()}`);
// Turns go round the 150 keys, so each conversation gets ten: turns 0, 150, 300 and so on up to
// 1,350 share the first key. A turn holds an answer and five excerpts of 1,500 characters, 9,000
// in all besides the question.
for (let turn = 0; turn < 1500; turn++) {
  const citations = [1, 2, 3, 4, 5].map((page) => ({
    sourceId: 'document:a',
    title: 'Week 1',
    page,
    excerpt: nextText(1500),
  }));
  const answer = { text: nextText(1500), citations, lastSyncedAt: null };
  conversations.save(keys[turn % keys.length] ?? '', { id: randomUUID(), question: nextText(80), answer });
}
await measure('searching 1,500 turns with five sources each', 75, () =>
  conversations.list(undefined, 'Nyquist rate'),
);

// All of them unknown, so that every text is read.
const links = Array.from({ length: 500 }, (_, index) => `https://site${index}.example/page`);
const blocks = monitorEventLoopDelay({ resolution: 1 });
// The instance isn't kept, so what counts is the constructor's work. It is finished before the
// delay monitor and the clock start.
new TutorHistory(database);
blocks.enable();
const start = performance.now();
await findKnownLinks({ database, files, store: parts.store }, links);
const value = performance.now() - start;
blocks.disable();
printFigure({ name: 'judging 500 unknown links by all of these texts', value, limit: 3000, unit: 'ms' });
// The monitor records nanoseconds, hence the division: a max of 8,000,000 is printed as 8 ms.
printFigure({ name: 'the host’s longest block meanwhile', value: blocks.max / 1e6, limit: 50, unit: 'ms' });

database.close();
rmSync(userData, { recursive: true });
