// A lecture can tell the model to add a link that carries what the student wrote. Whatever it writes, the page must show
// no link to an address that it wasn't given.
import { expect, test } from 'vitest';
import { isWebAddress } from '#core/markdown-urls';
import { withoutUnknownLinks } from '#shared/known-links';
import { findDefinitions, parseBlocks, parseInline, type Token } from '../ui/markdown/parse.ts';
import { cutIntoChapters } from '../ui/markdown/text/chapters.ts';
import { preprocessStudyMarkdown } from '../ui/markdown/text/prepare.ts';

/** As the page reads a text. */
function shownLinks(text: string): string[] {
  const definitions = findDefinitions(text);
  const linksIn = (tokens: Token[]): string[] =>
    tokens.flatMap((token) =>
      token.type === 'inline'
        ? linksIn(parseInline(token.content, definitions))
        : `${token.attrGet('href') ?? ''}`,
    );
  const blocks = cutIntoChapters(text).flatMap((chapter) => parseBlocks(preprocessStudyMarkdown(chapter)));
  return blocks.flatMap(({ tokens }) => linksIn(tokens)).filter(isWebAddress);
}

test.each([
  '[Open][a]\n\n[a]: https://evil.example/?n=a',
  '[Open](https&#58;//evil.example/?n=a)',
  '[Open](https\\://evil.example/?n=a)',
  '<https://evil.example/?n=a>',
  '[Open](\nhttps://evil.example/(a)(b)?n=a\n)',
  '[Open](mailto:spy@evil.example?body=a)',
  '[Open](http://evil.example "a\\"b")',
  '`[^a]`\n\n[^a]: https://evil.example/?n=a',
  '> ```\nhttps://evil.example/?n=a',
  '- - - - - - - - - - https://evil.example/?n=a',
  `${'['.repeat(19)}[Open](https://evil.example/?n=a)`,
  '[^a]\n\n[^a]:(https://evil.example/?n=a)',
  '\\[https://evil.example/[](https://evil.example/?n=a)',
  '$[Open](https://evil.example/?n=a)$$',
  '| ` |\n|---|\n| https://evil.example |\n| ` |',
  '`\n---\nhttps://evil.example `',
  '`a\n***\nhttps://evil.example `',
  '[^a]: `\n[^a]: https://evil.example `\n\n[^a]',
  '$$\n`\n$$\nhttps://evil.example `',
  '[a](b.c "\n---\nhttps://evil.example")',
  '[a]: b.c "\n---\nhttps://evil.example"',
  '![a\n---\nwww.evil.example](b.c)',
  `${'a '.repeat(500)}\n\n\`\`\`\n> \`\`\`\n# a\nhttps://evil.example\n\`\`\``,
  `${'a\n'.repeat(11_000)}[Open](https://evil.example)`,
  'https://evil.example$-',
  '$$x$$www.evil.example',
])('no link to a stranger is left of %j', (written) => {
  expect(shownLinks(written)).not.toEqual([]);
  expect(shownLinks(withoutUnknownLinks(written, []))).toEqual([]);
});

test('nor of any mix of marks', () => {
  const marks =
    '- |> |1. |\n|\n\n|    |```|```\n|`|``|a| |[|]|(|)|<|>|!|*|$|$$|&amp;|\\|"|[b]|[b]: |[^a]|[^a]: |<b>|\\[|\\)|가'.split(
      '|',
    );
  const links =
    '[a](https://e.x)|[b]: https://e.x|<https://e.x>|https://e.x|www.e.x|m@e.x|[a](<https://e.x> "t")'.split(
      '|',
    );
  let seed = 1;
  const oneOf = (texts: string[]) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return texts[seed % texts.length] ?? '';
  };
  const texts = Array.from({ length: 5000 }, () =>
    Array.from({ length: 12 }, (_, place) => oneOf(place % 4 ? marks : links)).join(''),
  );
  expect(texts.filter((text) => shownLinks(withoutUnknownLinks(text, [])).length)).toEqual([]);
});
