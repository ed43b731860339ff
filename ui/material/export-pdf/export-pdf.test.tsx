import '../../tokens.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { StudyMarkdown } from '../../markdown/index.ts';
import { exportStudyPdf } from './index.ts';

const terms = Array.from({ length: 40 }, (_, n) => `a_{${n}}`);
const notes = `[slide 3](slide:3) says:

<details><summary>Why?</summary>

$$\\sqrt{${terms.join(' + ')}}$$

|${terms.map((term) => `$${term}$|`).join('')}
|${'-|'.repeat(40)}

</details>`;

test.each([
  { layout: 'portrait', paper: 682, column: 682 },
  { layout: 'landscape-three-column', paper: 1011, column: 320 },
] as const)(
  'in $layout, what is folded away or too wide is printed whole',
  async ({ layout, paper, column }) => {
    const print = vi.spyOn(window, 'fetch').mockResolvedValue(new Response(null, { status: 400 }));
    const frame = Object.assign(document.createElement('iframe'), { width: String(paper) });
    onTestFinished(() => {
      print.mockRestore();
      frame.remove();
    });
    const { container } = await render(<StudyMarkdown onJumpToPage={() => {}}>{notes}</StudyMarkdown>);
    await expect(exportStudyPdf('notes', 'Notes', container, { layout })).rejects.toThrow('PDF export');
    expect(document.querySelector('article')).toBeNull();

    // The frame stands in for the paper.
    const { html } = JSON.parse(String(print.mock.lastCall?.[1]?.body));
    frame.srcdoc = html.replace('@media screen { body', '@media not all { body');
    await new Promise((resolve) => document.body.appendChild(frame).addEventListener('load', resolve));
    const page = frame.contentDocument as Document;
    await page.fonts.ready;
    for (const wide of ['.katex-display .katex-base', 'table']) {
      const width = page.querySelector(wide)?.getBoundingClientRect().width;
      expect(width, wide).toBeGreaterThan(column * 0.8);
      expect(width, wide).toBeLessThanOrEqual(column);
    }
    expect(page.querySelector('details')?.open).toBe(true);
    const leftOf = (part: string) => page.querySelector(part)?.getBoundingClientRect().left;
    expect(leftOf('summary'), 'cut off by the margin').toBe(leftOf('details'));
    expect(page.querySelector('button')).toBeNull();
  },
);
