import { expect, test, vi } from 'vitest';
import type { Farewell } from '../platform/port.ts';
import { CourseSiteView } from './site-view.ts';

function windowWhoseSite(show: () => Promise<void>) {
  const view = { show, hide: vi.fn(), leave: vi.fn(async (): Promise<Farewell> => 'left'), dispose: vi.fn() };
  const createSiteView = vi.fn(() => view);
  return { site: new CourseSiteView({ createSiteView, send: vi.fn() }), view, createSiteView };
}

test('a site comes back where it was left, until another takes its place', async () => {
  const { site, view, createSiteView } = windowWhoseSite(async () => {});
  await site.open('https://one.example/courses');
  site.close();
  await site.open('https://one.example');
  expect(createSiteView).toHaveBeenCalledOnce();

  view.leave.mockResolvedValueOnce('stayed');
  await site.open('https://two.example');
  expect(view.dispose).not.toHaveBeenCalled();
  await site.open('https://two.example');
  expect(view.dispose).toHaveBeenCalledOnce();
  await expect(site.open('http://two.example')).rejects.toThrow(/^Enter the HTTPS address/);
});

test('a failed load discards the view, unless the student has gone on meanwhile', async () => {
  const { site, view } = windowWhoseSite(() => Promise.reject(new Error('No network.')));
  const overtaken = site.open('https://one.example');
  site.close();
  await expect(overtaken).rejects.toThrow('No network.');
  expect(view.dispose).not.toHaveBeenCalled();

  await expect(site.open('https://one.example')).rejects.toThrow('No network.');
  expect(view.dispose).toHaveBeenCalledOnce();
});
