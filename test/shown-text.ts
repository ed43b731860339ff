/**
 * What a reader sees, as one text: formulas, code and emphasis in their marks, and each block on a line of its own.
 * A printed formula has no source any more.
 */
export function shownText(root: Element): string {
  // Nested blocks each add their own line breaks, so a run of them shrinks to one here, along with
  // the spaces around it.
  return read(root)
    .replace(/[ \t]*\n\s*/g, '\n')
    .trim();
}

const blocks = 'p, li, tr, h1, h2, h3, h4, h5, h6, blockquote, pre, summary, .katex-display';

function read(node: Node): string {
  if (node instanceof Text) return node.data.replace(/\s+/g, ' ');
  if (!(node instanceof HTMLElement)) return '';
  return readElement(node);
}

function readElement(node: HTMLElement): string {
  const is = (selector: string): boolean => node.matches(selector);
  // Comes before the children are read, because the rendered formula would otherwise add its own
  // text; only the annotation's text is kept.
  if (is('.katex')) return `$${node.querySelector('annotation')?.textContent ?? ''}$`;
  if (is('br')) return '\n';
  if (is('[data-mivex-code-header], [data-mivex-code-number]')) return '';
  // Takes the raw text, so code inside gets no backticks and its line breaks survive, though
  // shownText still strips each line's indentation.
  if (is('pre')) return `\n${node.textContent}\n`;
  const text = Array.from(node.childNodes, read).join('');
  if (is('.study-formula-source')) return `source of ${text}`;
  if (is('code')) return `\`${text}\``;
  if (is('strong')) return `**${text}**`;
  if (is('em')) return `*${text}*`;
  if (is('a')) return `[${text}](${decodeURI(node.getAttribute('href') ?? '')})`;
  if (is('th, td')) return `| ${text} `;
  // Must precede the plain `li` test, which matches numbered items too.
  if (is('ol > li')) return `\n${numberOf(node)}. ${text}\n`;
  if (is('li')) return `\n• ${text}\n`;
  if (is('blockquote')) return `\n“ ${text}\n`;
  return is(blocks) ? `\n${text}\n` : text;
}

/**
 * Counts back to the nearest item with a `value`, or else to the list's `start`: with start="3",
 * the third item is 5.
 */
function numberOf(item: HTMLElement): number {
  if (item.hasAttribute('value')) return Number(item.getAttribute('value'));
  const before = item.previousElementSibling;
  if (before instanceof HTMLElement) return numberOf(before) + 1;
  return Number(item.parentElement?.getAttribute('start') ?? 1);
}
