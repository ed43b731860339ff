import { expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { ignoreHeldEnter } from './double-click.ts';

ignoreHeldEnter();

const press = (type: 'keyDown' | 'keyUp', autoRepeat = false) =>
  cdp().send('Input.dispatchKeyEvent', {
    type,
    autoRepeat,
    key: 'Enter',
    code: 'Enter',
    windowsVirtualKeyCode: 13,
    text: '\r',
  });

const movesFocus = '<button onclick="next.focus()"></button><button id="next"></button>';
const opensSystemDialog = '<button onclick="window.dispatchEvent(new Event(`blur`))"></button>';

test.each([
  { place: 'a text', body: '<textarea></textarea>', times: 3 },
  { place: 'a button such as Zoom', body: '<button></button>', times: 3 },
  { place: 'a fold', body: '<button aria-expanded="true"></button>', times: 1 },
  { place: 'what moves the focus', body: movesFocus, times: 1 },
  { place: 'the same with an input method', body: movesFocus, looksPressedAgain: true, times: 1 },
  { place: 'what opens a dialog of the system', body: opensSystemDialog, times: 1 },
])('Enter that is held on $place counts $times times', async ({ body, looksPressedAgain, times }) => {
  document.body.innerHTML = body;
  let clicks = 0;
  document.body.onclick = () => clicks++;
  const first = document.body.firstElementChild as HTMLElement;
  const count = () => clicks + (first instanceof HTMLTextAreaElement ? first.value.length : 0);
  first.focus();
  await press('keyDown');
  await press('keyDown', !looksPressedAgain);
  await press('keyDown', true);
  await press('keyUp');
  expect(count()).toBe(times);
  await press('keyDown');
  await press('keyUp');
  expect(count()).toBe(times + 1);
});
