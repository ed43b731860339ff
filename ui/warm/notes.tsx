import { createRoot } from 'react-dom/client';
import { loadFormulaFonts, StudyMarkdown, untilShown } from '../markdown/index.ts';

/** One of each kind of text, with a letter of each font. */
const samples = [
  '# A간',
  '### A간 [slide 1](slide:1)',
  'A간 **A간** `a` $x_1^2$',
  '- A간',
  '$$\\frac{\\int_a^b x\\,dx}{\\left(\\sum_a^b y\\right)}$$',
];

let done: Promise<void> | undefined;

/**
 * The browser sets a font up when it first lays a letter of it out, and compiles what runs for the first time. Notes
 * that need all of that at once would hold up the page, so it begins with the panel, unseen and step by step.
 */
export function warmNotes(className?: string): Promise<void> {
  done ??= showSamples(className);
  return done;
}

async function showSamples(className?: string): Promise<void> {
  await loadFormulaFonts();
  const box = document.createElement('div');
  box.inert = true;
  box.style.cssText = 'position: fixed; width: 570px; height: 0; overflow: clip; visibility: hidden';
  document.body.append(box);
  const root = createRoot(box);
  for (const sample of samples) {
    await scheduler.postTask(() => {}, { priority: 'background' });
    root.render(
      <StudyMarkdown key={sample} className={className}>
        {sample}
      </StudyMarkdown>,
    );
    await untilShown();
  }
  root.unmount();
  box.remove();
}
