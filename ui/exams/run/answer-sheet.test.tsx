import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { MockExamRunView } from '#contracts/mock-exams';
import { toast } from '../../kit/toast.tsx';
import { AnswerSheet } from './answer-sheet.ts';
import { ExamCountdown, formatCountdown } from './ExamCountdown.tsx';

/** A host that answers each request only when the test says so. */
function openSheet() {
  const requests: { data: object; answer(reply: object): void }[] = [];
  const service = ({ data }: { data: object }) =>
    new Promise((resolve) => requests.push({ data, answer: resolve }));
  vi.stubGlobal('mivexLocal', { service });
  vi.useFakeTimers();
  const errors = vi.spyOn(toast, 'error');
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  });
  return {
    sheet: new AnswerSheet({ id: 'run', answers: {} } as MockExamRunView, async () => {}),
    errors,
    sent: () => requests.map(({ data }) => data),
    async reply(reply: object) {
      await vi.advanceTimersByTimeAsync(0);
      requests.at(-1)?.answer(reply);
      await vi.advanceTimersByTimeAsync(0);
    },
  };
}

test('typing is saved once after a pause, and the saves of one question keep their order', async () => {
  const { sheet, sent, reply } = openSheet();
  for (const text of ['a', 'ab', 'abc']) {
    sheet.type('1', text);
    await vi.advanceTimersByTimeAsync(799);
  }
  await vi.advanceTimersByTimeAsync(1);
  sheet.choose('1', 'C');
  await vi.advanceTimersByTimeAsync(0);
  expect(sent()).toMatchObject([{ response: 'abc' }]);

  await reply({ ok: true });
  expect(sheet.hasUnsaved()).toBe(true);
  await reply({ ok: true });
  expect(sent()).toMatchObject([{ response: 'abc' }, { response: 'C' }]);
  expect(sheet.hasUnsaved()).toBe(false);
});

test('who types on without a pause is saved every few seconds', async () => {
  const { sheet, sent, reply } = openSheet();
  for (const saves of [1, 2, 3]) {
    for (let key = 0; key < 14; key++) {
      sheet.type('1', `${sheet.state.responses[1] ?? ''}a`);
      await vi.advanceTimersByTimeAsync(250);
    }
    expect(sent()).toHaveLength(saves);
    await reply({ ok: true });
  }
});

test('a save that comes too late hands its answer to the submission, without an error', async () => {
  const { sheet, sent, reply, errors } = openSheet();
  sheet.type('1', 'last word');
  const closing = sheet.flush();
  await reply({ error: 'Time is up.', expired: true });
  sheet.saveNow('1'); // the field loses the focus
  await reply({ ok: true });
  await closing;
  expect(sent()).toMatchObject([{ response: 'last word' }, { responses: { 1: 'last word' } }]);
  expect(errors).not.toHaveBeenCalled();
});

test('after a failed submission the answers are still unsaved, and closing fails with them', async () => {
  const { sheet, reply } = openSheet();
  sheet.type('1', 'kept');
  sheet.submit();
  const closing = expect(sheet.flush()).rejects.toThrow('Couldn’t save this answer.');
  await reply({ error: 'Couldn’t submit the mock exam.' });
  await reply({ error: 'Couldn’t save this answer.' });
  await closing;
  expect(sheet.state).toMatchObject({ responses: { 1: 'kept' }, isSubmitting: false });
});

test('the clock rounds up, and shows hours only when there are any', () => {
  expect([3_600_000, 59_001, 605_000, -5].map(formatCountdown)).toEqual(['1:00:00', '1:00', '10:05', '0:00']);
});

test.each([9, -9])(
  'the countdown goes on when the clock is set %i hours on, and asks the host once',
  async (hours) => {
    const [onExpire, onGap] = [vi.fn(), vi.fn()];
    vi.useFakeTimers({ toFake: ['Date', 'performance', 'setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    await render(<ExamCountdown run={{ timeLeft: 1_800_000 }} onExpire={onExpire} onGap={onGap} />);
    vi.setSystemTime(Date.now() + hours * 3_600_000);
    await vi.advanceTimersByTimeAsync(600_000);
    vi.useRealTimers();
    await expect.element(page.getByRole('timer')).toHaveTextContent('20:00');
    expect([onExpire, onGap].map((call) => call.mock.calls.length)).toEqual([0, 1]);
  },
);
