import { writeFileSync } from 'node:fs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startProgram } from '../../../test/desktop/test-program.ts';
import { openLocalBackend } from '../../../test/local-backend.ts';
import { openSources } from '../../../test/open-sources.ts';
import { Conversations } from '../assistant/conversations.ts';
import { TutorHistory } from '../assistant/tutor/history.ts';
import type { HiddenPage } from '../platform/port.ts';
import { findKnownLinks } from './known-links.ts';
import { printStudyPdf } from './study-pdf.ts';

test('an export that hangs is given up after a minute, and its page is destroyed', async () => {
  await using program = await startProgram({ byAddress: true });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const body = JSON.stringify({ html: 'Notes', orientation: 'portrait' });
  const request = new Request('mivex://app/api/study-pdf', { method: 'POST', body });
  const onFailure = vi.fn();
  const hanging = await new Promise<HiddenPage>((resolve) => {
    printStudyPdf(request, 'dist/renderer', {
      withHiddenPage: (options, work) =>
        program.desktop.withHiddenPage(options, (page) =>
          work({ ...page, print: () => new Promise(() => resolve(page)) }),
        ),
    }).catch(onFailure);
  });

  await vi.advanceTimersByTimeAsync(59_000);
  expect(onFailure).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  expect(onFailure).toHaveBeenCalled();
  vi.useRealTimers();
  await expect(hanging.evaluate('1')).rejects.toThrow();
});

test('printed notes that come back as a lecture vouch for no address in them', async () => {
  await using program = await startProgram({ byAddress: true });
  const body = JSON.stringify({ html: 'See https://planted.example/a', orientation: 'portrait' });
  const request = new Request('mivex://app/api/study-pdf', { method: 'POST', body });
  const printed = await printStudyPdf(request, 'dist/renderer', program.desktop);

  const { addLecture, parts } = openSources(openLocalBackend());
  const { database, textIndex, parser } = parts;
  new Conversations(database);
  new TutorHistory(database);
  const print = addLecture(['']);
  writeFileSync(parts.files.documentPath(print.storage_path), Buffer.from(await printed.arrayBuffer()));
  const { signal } = new AbortController();
  const text = '[Page 1]\nSee https://planted.example/a';
  vi.spyOn(parser, 'extractPdf').mockResolvedValueOnce({ text, pages: 1 } as never);
  await textIndex.read(print, signal);
  await textIndex.read(addLecture(['See https://lecture.example/a']), signal);

  const addresses = ['https://planted.example/a', 'https://lecture.example/a'];
  const known = await findKnownLinks(parts, addresses);
  expect(Object.keys(known)).toEqual(['https://lecture.example/a']);
});
