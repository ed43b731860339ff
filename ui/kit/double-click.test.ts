import { expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import { ignoreHeldEnter } from './double-click.ts';

ignoreHeldEnter();

const press = (type: 'keyDown' | 'keyUp', autoRepeat = false, rest = {}) =>
  cdp().send('Input.dispatchKeyEvent', {
    ...rest,
    type,
    autoRepeat,
    key: 'Enter',
    code: 'Enter',
    windowsVirtualKeyCode: 13,
    text: '\r',
  });

const movesFocus = '<button onclick="next.focus()"></button><button id="next"></button>';

test.each([
  { place: 'a text', body: '<textarea></textarea>', times: 3 },
  { place: 'a button such as Zoom', body: '<button></button>', times: 3 },
  { place: 'a fold', body: '<button aria-expanded="true"></button>', times: 1 },
  { place: 'what moves the focus', body: movesFocus, times: 1 },
  { place: 'the same with an input method', body: movesFocus, looksPressedAgain: true, times: 1 },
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

const command = 4;
const leaveWindow = () => dispatchEvent(new Event('blur'));

test.each([
  { place: 'a native list', seconds: 1.5 },
  { place: 'another window', seconds: 0.5, looksHeld: true, meanwhile: leaveWindow },
  { place: 'a Mac with Command held', seconds: 0.2, modifiers: command },
])('Enter counts after one whose release was lost in $place', async (lost) => {
  const { seconds, looksHeld, modifiers, meanwhile } = lost;
  document.body.innerHTML = movesFocus;
  let clicks = 0;
  document.body.onclick = () => clicks++;
  (document.body.firstElementChild as HTMLElement).focus();
  const now = Date.now() / 1000;
  await press('keyDown', false, { modifiers, timestamp: now });
  meanwhile?.();
  await press('keyDown', looksHeld, { timestamp: now + seconds });
  await press('keyUp');
  expect(clicks).toBe(2);
});
