import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { openDisplay, xdotool } from './display.ts';
import { startProgram } from './test-program.ts';
import { until } from './until.ts';

const display = await openDisplay();
/** What stands in each of the site's pages. */
const written = new Map<string, string>();
const site = createServer(({ url = '' }, answer) => {
  const [, page = '', text] = url.split('/');
  if (text !== undefined) written.set(page, decodeURIComponent(text));
  answer.setHeader('content-type', 'text/html');
  answer.end(`<title>${page}</title><link rel="icon" href="data:,"><textarea autofocus></textarea><script>
    onclick = () => open('/Reply', 'one', 'popup,width=500,height=400');
    oninput = ({ target }) => {
      fetch('/${page}/' + target.value);
      onbeforeunload = (event) => event.preventDefault();
      if (target.value.includes('x')) while (true);
    };
  </script>`);
});
await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
const url = `http://127.0.0.1:${(site.address() as AddressInfo).port}/Essay`;
afterAll(() => {
  site.close();
  site.closeAllConnections();
  display.close();
});

beforeEach(() => written.clear()); // a second try reads only its own

const find = (name: string) => xdotool('search', '--onlyvisible', '--name', `^${name}$`);

/** Keys are lost until a page has painted, and while its browser asks something. */
async function write(name: string, letter: string, ...before: string[]): Promise<void> {
  const window = await until(() => find(name));
  await until(() => {
    xdotool('windowactivate', '--sync', window, 'key', ...before, letter);
    expect(written.get(name)).toContain(letter);
  });
}

/** The browser's question takes no key in its first moment. */
async function answer<Result>(key: string, asked: Promise<Result>): Promise<Result> {
  const answered = vi.fn();
  asked.then(answered);
  await until(() => {
    if (!answered.mock.lastCall) xdotool('key', key);
    expect(answered).toHaveBeenCalled();
  });
  return asked;
}

async function openEssay() {
  const program = await startProgram({});
  const view = program.window.createSiteView({ url, storage: 'courses', allow: () => true });
  await view.show(48);
  return { program, view };
}

test('a pop-up with text in it asks before it is put away, and stays if the student wants that', async () => {
  const { program, view } = await openEssay();
  await using _ = program;
  await until(() => {
    xdotool('mousemove', '400', '400', 'click', '1');
    find('Reply');
  });
  await write('Reply', 'a');
  view.hide();
  await until(() => expect(() => find('Essay')).toThrow());
  await write('Reply', 'b', 'Escape');

  view.hide();
  await until(() => {
    xdotool('key', 'Return');
    expect(() => find('Reply')).toThrow();
  });
});

test('a site with text in it keeps the program open until the student gives it up, and for a while if it hangs', async () => {
  const { program, view } = await openEssay();
  await using _ = program;
  expect(await program.window.leaveSites()).toBe('left'); // nothing was written there
  await until(() => expect(() => find('Essay')).toThrow());
  expect(await program.window.leaveSites()).toBe('none');

  await view.show(48);
  await write('Essay', 'a');
  view.hide();
  await until(() => expect(() => find('Essay')).toThrow());
  expect(await answer('Escape', program.window.leaveSites())).toBe('stayed');
  await write('Essay', 'b');
  expect(await answer('Return', program.window.leaveSites())).toBe('left');

  await view.show(48);
  await write('Essay', 'x');
  expect(await program.window.leaveSites()).toBe('hanging');
});
