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

test.each([
  { place: 'a text', body: '<textarea></textarea>', times: 3 },
  { place: 'a button such as Zoom', body: '<button></button>', times: 3 },
  { place: 'a fold', body: '<button aria-expanded="true"></button>', times: 1 },
  {
    place: 'what moves the focus',
    body: '<button onclick="next.focus()"></button><button id="next"></button>',
    times: 1,
  },
  {
    place: 'what opens a dialog of the system',
    body: '<button onclick="window.dispatchEvent(new Event(`blur`))"></button>',
    times: 1,
  },
])('Enter that is held on $place counts $times times', async ({ body, times }) => {
  document.body.innerHTML = body;
  let clicks = 0;
  document.body.onclick = (event) => {
    clicks++;
    event.preventDefault();
  };
  const first = document.body.firstElementChild as HTMLElement;
  first.focus();
  await press('keyDown');
  await press('keyDown', true);
  await press('keyDown', true);
  await press('keyUp');
  const lines = first instanceof HTMLTextAreaElement ? first.value.length : 0;
  expect(clicks + lines).toBe(times);
});
