import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { copyFile, cp, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { outsideModules } from '../outside-modules.ts';
import { databaseModule } from './database-module.ts';
import { copyModule, licenceOf, manifestOf, withDependencies } from './modules.ts';
import { withNode } from './node-program.ts';

const project = resolve(import.meta.dirname, '../..');
const modules = Object.values(outsideModules).flat();

/**
 * Makes the folder that a package installs and an update brings: all that real use needs, for this kind of machine.
 * `vite build --mode real-use` must have run.
 */
export async function makeVersionFolder(folder: string, version: string): Promise<void> {
  if (!/^\d+\.\d+\.\d+$/.test(version)) throw new Error(`A version is three numbers, not ${version}.`);
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
  for (const part of ['main', 'renderer'])
    await cp(join(project, 'dist', part), join(folder, part), {
      recursive: true,
      filter: (path) => basename(path) !== '.built-from',
    });
  for (const module of withDependencies(modules, project)) await copyModule(module, project, folder);
  const nodeLicence = await withNode(async (node, nodeVersion) => {
    await copyFile(join(node, 'bin/node'), join(folder, 'node'));
    const database = await databaseModule(project, node, nodeVersion);
    await copyFile(database, join(folder, 'node_modules/better-sqlite3/build/Release/better_sqlite3.node'));
    return readFile(join(node, 'LICENSE'), 'utf8');
  });
  const passedOn = [...Object.keys(manifestOf(project).dependencies ?? {}), ...modules];
  const licences = withDependencies(passedOn, project).map(licenceOf);
  licences.unshift(`Node.js\n\n${nodeLicence.trim()}`);
  await writeFile(join(folder, 'licences.txt'), `${licences.join(`\n\n${'-'.repeat(80)}\n\n`)}\n`);
  tryModules(folder);
  await writeFile(join(folder, 'version'), `${version}\n`);
}

/** Has the folder's own Node load each module from there, so that none can lack a file or be made for another Node. */
function tryModules(folder: string): void {
  const present = modules.filter((name) => existsSync(join(folder, 'node_modules', name)));
  const script = `
    for (const name of ${JSON.stringify(present)}) await import(name);
    const { default: Database } = await import('better-sqlite3');
    new Database(':memory:');`;
  execFileSync(resolve(folder, 'node'), ['--input-type=module', '--eval', script], { cwd: folder });
}
