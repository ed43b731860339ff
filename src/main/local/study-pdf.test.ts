import { writeFileSync } from 'node:fs';
import { PDFDocument } from '@cantoo/pdf-lib';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startProgram } from '../../../test/desktop/test-program.ts';
import { openLocalBackend } from '../../../test/local-backend.ts';
import { openSources } from '../../../test/open-sources.ts';
import { textPdf } from '../../../test/pdfs/index.ts';
import { pageTextsOf } from '../../../test/pdfs/other-reader.ts';
import { Conversations } from '../assistant/conversations.ts';
import { TextIndex } from '../assistant/index.ts';
import { TutorHistory } from '../assistant/tutor/history.ts';
import type { HiddenPage } from '../platform/port.ts';
import { findKnownLinks } from './known-links.ts';
import { parserPages, pdfParser } from './parser/index.ts';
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
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(60_000); // again if the page has just asked for a font
    expect(onFailure).toHaveBeenCalled();
  });
  vi.useRealTimers();
  await expect(hanging.evaluate('1')).rejects.toThrow();
});

test('printed notes that come back as a lecture vouch for no address in them, nor does a part that another program saved', async () => {
  await using program = await startProgram({ byAddress: true });
  const html =
    '<p>See https://planted.example/a</p><p style="break-before: page">https://planted.example/b</p>';
  const body = JSON.stringify({ html, orientation: 'portrait' });
  const request = new Request('mivex://app/api/study-pdf', { method: 'POST', body });
  const response = await printStudyPdf(request, 'dist/renderer', program.desktop);
  const print = new Uint8Array(await response.arrayBuffer());
  const part = await PDFDocument.create();
  part.addPage((await part.copyPages(await PDFDocument.load(print), [1]))[0]);
  expect(pageTextsOf(print)).toEqual([
    expect.stringMatching(/a\s+1 \/ 2$/),
    expect.stringMatching(/b\s+2 \/ 2$/),
  ]);

  const { addLecture, parts } = openSources(openLocalBackend());
  const { database, files } = parts;
  new Conversations(database);
  new TutorHistory(database);
  const parser = pdfParser(parserPages('dist/renderer', program.desktop), '1');
  const textIndex = new TextIndex({ ...parts, parser });
  const lecture = await textPdf({ lines: ['See https://lecture.example/a'] });
  for (const pdf of [print, await part.save(), lecture])
    writeFileSync(files.documentPath(addLecture(['']).storage_path), pdf);
  await textIndex.warm();

  const addresses = ['https://planted.example/a', 'https://planted.example/b', 'https://lecture.example/a'];
  const known = await findKnownLinks(parts, addresses);
  expect(Object.keys(known)).toEqual(['https://lecture.example/a']);
});
