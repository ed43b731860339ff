import { afterAll, expect, test } from 'vitest';
import { startProgram } from '../../../../test/desktop/test-program.ts';
import { textPdf } from '../../../../test/pdfs/index.ts';
import { parserPages } from './index.ts';

const program = await startProgram({ byAddress: true });
afterAll(() => program[Symbol.asyncDispose]());

test('a cancellation ends the call that waits for a hanging page', async () => {
  const cancel = new AbortController();
  const reason = new Error('Cancelled.');
  const withParser = parserPages('dist/renderer', {
    withHiddenPage: (options, work) =>
      program.desktop.withHiddenPage(options, (page) =>
        work({
          ...page,
          evaluate() {
            const hanging = page.evaluate('for (;;);');
            cancel.abort(reason);
            return hanging;
          },
        }),
      ),
  });
  const bytes = await textPdf({});
  let call: Promise<unknown> | undefined;
  const work = withParser({ signal: cancel.signal }, (parser) => {
    call = parser.call('openPdf', { address: parser.offer(bytes) });
    return call;
  });
  await expect(work).rejects.toBe(reason);
  await expect(call).rejects.toBe(reason);
});
