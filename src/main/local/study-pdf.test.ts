import { expect, onTestFinished, test, vi } from 'vitest';
import { startProgram } from '../../../test/desktop/test-program.ts';
import type { HiddenPage } from '../platform/port.ts';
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
