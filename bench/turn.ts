// What the host adds to an answer of the assistant, beside the model's time, with a library of 600 lectures.
import { randomUUID } from 'node:crypto';
import { linkSync } from 'node:fs';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as pause } from 'node:timers/promises';
import { openAssistant } from '../test/open-assistant.ts';
import { eventStream, eventsOf } from '../test/stand-ins/model.ts';
import { median, printFigure } from './figure.ts';

await using student = await openAssistant();
const { database, files, calls } = student;

const lectures = database.rows('documents', 'WHERE page_count < 20');
for (let count = database.rows('documents').length; count < 600; count++) {
  const lecture = lectures[count % lectures.length];
  if (!lecture) throw new Error('The semester has no lecture to copy.');
  const { user_id, course_id, page_count, storage_path } = lecture;
  const path = `${user_id}/${randomUUID()}.pdf`;
  linkSync(files.documentPath(storage_path), files.documentPath(path));
  database.mutate('documents', {
    user_id,
    course_id,
    page_count,
    storage_path: path,
    title: `Handout ${count}`,
  });
}
await student.parts.textIndex.warm();
const pages = database.rows('documents').reduce((sum, { page_count }) => sum + (page_count ?? 0), 0);
console.log(`600 files of ${pages} pages`);

/** Asks once, and records the stand-in's answers. The measured calls get them again without delay. */
async function measure(name: string, question: string, plan = {}) {
  const { ask } = student.chat();
  student.reply('plan', plan);
  await ask(question);
  const learnt = [...calls];
  const times: number[] = [];
  const blocks: number[] = [];
  for (let run = 0; run < 5; run++) {
    const again = student.chat();
    for (const { step } of learnt) {
      const outputs = learnt.filter((call) => call.step === step).map(({ output = '' }) => output);
      student.reply(step, ...outputs.map((output) => eventStream(eventsOf(output))));
    }
    const delays = monitorEventLoopDelay({ resolution: 1 });
    delays.enable();
    await pause(5); // the monitor sees a block only between two of its own ticks
    const start = performance.now();
    await again.ask(question);
    times.push(performance.now() - start);
    await pause(5);
    delays.disable();
    blocks.push(delays.max / 1e6);
  }
  printFigure({ name, value: median(times), limit: 250, unit: 'ms' });
  printFigure({ name: '… its longest block', value: median(blocks), limit: 50, unit: 'ms' });
}

await measure('an answer about deadlines', 'What is due this week?');
await measure('an answer from the best passages of all files', 'What happens with three magnets in a row?');
await measure('an overview of all files', 'Where do waves occur?', { materialMode: 'overview' });
await measure('a summary of 60 pages', 'Lecture notes 전체를 정리해 줘');
await measure('an exam’s topics, explained from all files', 'Summarise what the midterm covers');
await measure('a count of the files that hold a phrase', 'Which files mention "ladder operators"?');
