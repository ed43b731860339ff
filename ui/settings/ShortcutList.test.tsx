import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ShortcutList } from './index.ts';

test('a shortcut that cannot be saved says so and stays as it was', async () => {
  const onRecording = vi.fn(async (_: boolean) => {});
  const onSave = () => Promise.reject(new Error('No space left'));
  const list = await render(
    <ShortcutList editable bindings={{}} onSave={onSave} onRecording={onRecording} />,
  );
  const textTool = list.getByRole('button', { name: 'Text tool: T' });
  await textTool.click();
  await expect.element(textTool).toHaveTextContent('Press keys…');
  await userEvent.keyboard('{Shift}n');
  await expect.element(list.getByRole('alert')).toHaveTextContent('Could not save shortcuts.');
  await expect.element(textTool).toHaveFocus();
  expect(onRecording).toHaveBeenLastCalledWith(false);
});

test('the menu gets its keys back when the student has moved on before the recording began', async () => {
  let begin = () => {};
  const begun = new Promise<void>((resolve) => {
    begin = resolve;
  });
  const onRecording = vi.fn((_: boolean) => begun);
  const list = await render(<ShortcutList editable bindings={{}} onRecording={onRecording} />);
  await list.getByRole('button', { name: 'Text tool: T' }).click();
  await list.getByRole('searchbox').click();
  begin();
  await expect.poll(() => onRecording.mock.calls).toEqual([[true], [false]]);
});
