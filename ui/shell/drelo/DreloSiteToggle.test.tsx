import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { announce } from '../../data/events.ts';
import { DreloSiteToggle } from './DreloSiteToggle.tsx';

const button = page.getByRole('button');

test('a quick second click leaves the site closed, however late its first load ends', async () => {
  let finishLoading = () => {};
  const loading = new Promise<void>((resolve) => {
    finishLoading = resolve;
  });
  const shown = vi.fn();
  await render(<DreloSiteToggle onToggle={async (open) => open && loading} onVisibilityChange={shown} />);
  await button.click();
  await expect.element(button).toHaveAccessibleName('Opening Drelo… Cancel');
  await button.click();
  finishLoading();
  await new Promise(requestAnimationFrame);
  await expect.element(button).toHaveAccessibleName('Open Drelo');
  expect(shown.mock.calls).toEqual([[true], [false]]);
});

test('a site that cannot be loaded says why, and can be tried again', async () => {
  const onToggle = vi.fn(async () => {}).mockRejectedValueOnce(new Error('The site could not be loaded.'));
  await render(
    <DreloSiteToggle siteUrl="https://school.example" onToggle={onToggle} onVisibilityChange={() => {}} />,
  );
  await page.getByRole('button', { name: 'Open Canvas' }).click();
  await expect.element(button).toHaveAttribute('title', 'The site could not be loaded.');
  await page.getByRole('button', { name: 'Retry opening' }).click();
  await expect.element(button).toHaveAccessibleName('Back to Mivex');
  announce('desktop:site-closed');
  await expect.element(button).toHaveAccessibleName('Open Canvas');
});
