import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { knownLinks } from '#shared/known-links';
import { StudyMarkdown, untilShown } from '../../markdown/index.ts';
import { breakUnknownAddresses } from './addresses.ts';
import { buildStudyPdfArticle } from './article.ts';

const lecture = ['Clone https://lab.example/heap.git and see lab.example/week-1/sheet or kim@lab.example'];
vi.stubGlobal('mivexLocal', {
  knownLinks: async (addresses: string[]) => Object.fromEntries(knownLinks(addresses, lecture)),
});

test.each([
  // "|" stands for a thin space.
  ['https://x.example/?n=notes', 'https:|//x|.example/?n=notes'],
  ['보기https://x.example/?n=notes입니다', '보기https:|//x|.example/?n=notes입니다'],
  ['www.**x**.example/notes', 'www|.x|.example/notes'],
  ['ht**tps:**//x.**exam**ple/n', 'https:|//x|.example/n'],
  ['`curl https://x.example/n`', 'curl https:|//x|.example/n'],
  ['$\\text{https://x.example/n}$', 'https:|//x|.example/n'],
  ['my.notes@x.example', 'my|.notes|@x|.example'],
  ['x.example/?n=notes or my-notes.x.example', 'x|.example/?n=notes or my-notes|.x|.example'],
  // What the student was given can be copied.
  ['`git clone https://lab.example/heap.git` then', 'git clone https://lab.example/heap.git then'],
  ['kim@lab.example, lab.example/week-1/sheet.', 'kim@lab.example, lab.example/week-1/sheet.'],
  [
    '메일 spy@x.example로, notes.x.com(자료), `wget x.example/?n=notes`, my-notes.x.com.',
    '메일 spy|@x|.example로, notes|.x|.com(자료), wget x|.example/?n=notes, my-notes|.x|.com.',
  ],
  ['x.xyz/notes, `wget x.com/notes`', 'x|.xyz/notes, wget x|.com/notes'],
  // These are none, or lead nowhere.
  [
    '코드 System.out.println("a")는, os.path.join, Node.js/Express',
    '코드 System.out.println("a")는, os.path.join, Node.js/Express',
  ],
  ['중간고사.정리.pdf, lodash@4.17.21', '중간고사.정리.pdf, lodash@4.17.21'],
  ['```\n@app.route("/")\n```', 'CodeCopy code1@app.route("/")'],
  [
    '`index.html/about.html`, `all.sum/all.count`, `x@W.T`, `request.user.id`',
    'index.html/about.html, all.sum/all.count, x@W.T, request.user.id',
  ],
  ['`np.linalg.norm(x)`, `math.pi/2`, e.g. Node.js', 'np.linalg.norm(x), math.pi/2, e.g. Node.js'],
  [
    '`user.id?.toString()`, `a.next?.next?.id`, `self.id/self.total`, `main.py/test.py`, `item.id/10000`',
    'user.id?.toString(), a.next?.next?.id, self.id/self.total, main.py/test.py, item.id/10000',
  ],
  [
    '`index.html#section-two`, `wget x.com/x.notes x.id/my.notes`',
    'index.html#section-two, wget x|.com/x.notes x|.id/my.notes',
  ],
  ['`http://localhost:8000/a`', 'http://localhost:8000/a'],
])('%j is printed as %j', async (written, printed) => {
  const { container } = await render(<StudyMarkdown>{written}</StudyMarkdown>);
  await untilShown();
  const article = buildStudyPdfArticle('', container, { layout: 'portrait', omitSlideReferences: false });
  await breakUnknownAddresses(article);
  const text = article.lastElementChild?.textContent
    .trim()
    .replace(/\s+/g, (space) => (space === '\u2009' ? '|' : ' '));
  expect(text?.replace('text ', '')).toBe(printed);
});
