import axe from 'axe-core';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';

test.each(['light', 'dark'])(
  'a student who sees badly can use every component in the %s theme',
  async (theme) => {
    document.documentElement.className = theme;
    await import('./main.tsx');
    await expect.element(page.getByText('Dark', { exact: true })).toBeVisible();
    // What is half faded in has little contrast. Only the spinners never end.
    for (const fading of document.getAnimations())
      if (fading.effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY) fading.finish();
    const { violations } = await axe.run('main', { runOnly: ['wcag2a', 'wcag2aa'] });
    expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))).toEqual([]);
  },
);
