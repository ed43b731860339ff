import { afterAll, expect, test } from 'vitest';
import { startProgram } from '../../../../test/desktop/test-program.ts';
import { openChatGPT } from '../../../../test/open-chatgpt.ts';
import { lecturePdf, textPdf, unreadablePdf } from '../../../../test/pdfs/index.ts';
import { parserPages, pdfRenderer } from './index.ts';

const program = await startProgram({ byAddress: true });
afterAll(() => program[Symbol.asyncDispose]());

const renderPdf = pdfRenderer(parserPages('dist/renderer', program.desktop));
const unlimited = { signal: new AbortController().signal, maxLength: Infinity };

/** The size of each picture, and whether it shows dark writing on light paper. */
function lookAt(images: string[]) {
  const look = `async (src) => {
    const image = Object.assign(new Image(), { src });
    await image.decode();
    const paper = new OffscreenCanvas(image.width, image.height).getContext('2d');
    paper.drawImage(image, 0, 0);
    const { data } = paper.getImageData(0, 0, image.width, image.height);
    return [image.width, image.height, data[0] > 250 && data.some((value) => value < 50)];
  }`;
  const blank = { url: 'mivex://app/', serve: async () => new Response('Blank'), limitMs: 60_000 };
  return program.desktop.withHiddenPage(blank, (page) =>
    page.evaluate(`Promise.all(${JSON.stringify(images)}.map(${look}))`),
  );
}

test('at high effort the model sees every page, Korean and turned ones too', async () => {
  const { model, signInAs, operate, sentTo } = await openChatGPT({ renderPdf });
  await signInAs('garam');
  const data = await textPdf(
    { lines: ['푸리에 변환'], size: [595, 842] },
    { lines: ['Turned'], rotation: 90 },
    {},
  );
  await operate(async () => {
    const { textStream } = model.streamText({
      messages: [{ role: 'user', content: [{ type: 'file', mediaType: 'application/pdf', data }] }],
      providerOptions: { openai: { reasoningEffort: 'high' } },
    });
    for await (const piece of textStream) expect(piece).not.toBe('');
  });
  const images = sentTo('/responses')[0]?.match(/data:image\/jpeg[^"]+/g) ?? [];
  expect(await lookAt(images)).toEqual([
    [1272, 1800, true],
    [1350, 1800, true],
    [1800, 1350, false],
  ]);
});

test('a lecture whose pictures grow too large gets none', async () => {
  expect(
    await renderPdf(await lecturePdf({ pages: 20 }), { ...unlimited, maxLength: 2 ** 19 }),
  ).toBeUndefined();
});

test('a damaged file fails, and so does a page that comes out empty', async () => {
  await expect(renderPdf(unreadablePdf(), unlimited)).rejects.toThrow('This file is damaged');
  const outOfMemory = parserPages('dist/renderer', {
    withHiddenPage: (options, work) =>
      program.desktop.withHiddenPage(options, async (page) => {
        await page.evaluate(
          `void Object.defineProperty(FileReader.prototype, 'result', { value: 'data:,' })`,
        );
        return work(page);
      }),
  });
  await expect(pdfRenderer(outOfMemory)(await textPdf({}), unlimited)).rejects.toThrow(
    'Could not prepare all PDF pages',
  );
});
