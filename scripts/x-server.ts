import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const folder = 'test/desktop';
const usesDisplay = (name: string) =>
  name.endsWith('.test.ts') && readFileSync(join(folder, name), 'utf8').includes("from './display.ts'");

/** The tests that can’t run on a Mac: they open their window on an X server of their own. */
export const testsWithoutXServer = (platform: string) =>
  platform === 'darwin'
    ? readdirSync(folder)
        .filter(usesDisplay)
        .map((name) => `${folder}/${name}`)
    : [];
