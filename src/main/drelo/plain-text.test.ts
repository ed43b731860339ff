import { expect, test } from 'vitest';
import { plainText } from './plain-text.ts';

const site = 'https://lms.example';

test.each([
  [
    '<p>Slides: <a class="file" href="/courses/1/files/2">week <b>3</b></a></p>',
    `Slides: week 3 (${site}/courses/1/files/2)`,
  ],
  ["<A HREF = 'https://a.example/'>https://a.example/</A>", 'https://a.example/'],
  ['<a href=/q?a=1&amp;b=&amp;amp;lt;>here</a>', `here (${site}/q?a=1&b=&amp;lt;)`],
  [
    '<a href="javascript:run()">one</a> <a href="https://me:pw@a.example">two</a> <a>three</a>',
    'one two three',
  ],
  ['<a data-href="/x">no link</a> <abbr>LTI</abbr> <a href="/y">unclosed', 'no link LTI unclosed'],
  ['a<SCRIPT>if (1 < 2) "</style>"</script>b<style media="x">p {}</style>c<script>d', 'abcd'],
  ['<h2>One</h2><p></p><p></p><ul><li>Two<br/>three</li></ul>', 'One\n\nTwo\nthree'],
  ['&amp;lt; &nbsp;&quot;&#39; &#54620;&#XAE00; &#1114112;&nothing; 1 < 2', '&lt;  "\' 한글 &nothing; 1 < 2'],
  ['14&ndash;15 January &middot; Caf&eacute;', '14–15 January · Café'],
  [
    '<table><tr><th>Week</th><th>Quiz</th></tr><tr><td><p>8</p></td>\n<td class="x">10/20</td></tr></table>',
    'Week | Quiz\n8 | 10/20',
  ],
  [
    'If <img class="equation_image" data-equation-content="a<b>c" src="/e">, <img alt="LaTeX: x &lt; 1"/><img alt="Logo">.',
    'If a<b>c, x < 1.',
  ],
  ['2<sup>10</sup>, 10<sup>-3</sup>, April 20<sup>th</sup>', '2^10, 10^(-3), April 20th'],
  [
    'Due <s>April 10</s> <span style="text-decoration: line-through;">11</span> <span>April</span> <strong>12</strong>',
    'Due ~~April 10~~ ~~11~~ April 12',
  ],
  [null, ''],
])('%s is read as a student would read it', (html, text) => {
  expect(plainText(html, site)).toBe(text);
});

test('no text from the site can freeze the host', () => {
  const hostile = [
    '<a>',
    '<a ',
    '<script>',
    '<style ',
    '<',
    '<br ',
    '&#1',
    '<a href="',
    '<img a="',
    '</td> ',
    '<s>',
    '<sup a',
  ].map((piece) => piece.repeat(300_000));
  const forged = `<a href="/${'x'.repeat(200_000)}">a</a>${'&#0;LINK0&#0;'.repeat(50_000)}`;
  const before = process.cpuUsage();
  for (const html of [...hostile, forged])
    expect(plainText(html, site).length).toBeLessThanOrEqual(1_000_000);
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(5000); // searching anew from each tag takes minutes
});
