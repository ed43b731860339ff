import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { cp } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';

interface Manifest {
  name: string;
  version: string;
  license?: string;
  dependencies?: Record<string, string>;
  optionalDependencies?: Record<string, string>;
}

export const manifestOf = (folder: string): Manifest =>
  JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));

/** Only fetches a native part, which is there by now. */
const installer = 'prebuild-install';

/** Where a module that lies in `from` finds another one; nothing where this system has no build of it. */
function findModule(name: string, from: string): string | undefined {
  const folder = join(from, 'node_modules', name);
  if (existsSync(folder)) return folder;
  return dirname(from) === from ? undefined : findModule(name, dirname(from));
}

/** The folders of these modules and of all that they need. */
export function withDependencies(names: string[], project: string): string[] {
  const folders = new Set<string>();
  const add = (name: string, from: string, isOptional: boolean) => {
    const folder = findModule(name, from);
    if (!folder && !isOptional) throw new Error(`The package ${name} isn't installed.`);
    if (!folder || folders.has(folder)) return;
    folders.add(folder);
    const { dependencies = {}, optionalDependencies = {} } = manifestOf(folder);
    for (const next of Object.keys({ ...dependencies, ...optionalDependencies }))
      if (next !== installer) add(next, folder, next in optionalDependencies);
  };
  for (const name of names) add(name, project, name === 'bufferutil');
  return [...folders];
}

const platform = `${process.platform}-${process.arch}`;

/** Of modules that bring several builds of themselves, or what they were built from: the parts that run. */
const partsThatRun: Record<string, string[]> = {
  '@cantoo/pdf-lib': ['es'],
  '@embedpdf/fonts-kr': ['dist/index.js', 'fonts/NotoSansKR-Regular.otf', 'fonts/NotoSansKR-Bold.otf'],
  '@embedpdf/pdfium': ['dist/index.js', 'dist/pdfium.wasm'],
  'better-sqlite3': ['lib', 'build/Release/better_sqlite3.node'],
  bufferutil: ['index.js', 'fallback.js', `prebuilds/${platform}`],
  culori: ['src'],
  undici: ['index.js', 'lib'],
};

const left = ['node_modules', 'test'];
const runs = /\.(?:[cm]?js|json|node|otf|wasm)$/;

/** Copies what runs of a module to the same place below another folder. */
export async function copyModule(folder: string, project: string, target: string): Promise<void> {
  const to = join(target, relative(project, folder));
  const parts = partsThatRun[manifestOf(folder).name] ?? readdirSync(folder);
  for (const part of new Set(['package.json', ...parts].filter((name) => !left.includes(name))))
    await cp(join(folder, part), join(to, part), {
      recursive: true,
      filter: (path) => runs.test(path) || statSync(path).isDirectory(),
    });
}

const isLicence = (name: string) => /^(?:licen[cs]e|copying|notice)/i.test(name);

/** The terms on which a module may be passed on. */
export function licenceOf(folder: string): string {
  const { name, license } = manifestOf(folder);
  const places = [folder, join(folder, 'dist')].filter(existsSync);
  const files = places.flatMap((place) =>
    readdirSync(place, { withFileTypes: true })
      .filter((entry) => entry.isFile() && isLicence(entry.name))
      .map((entry) => join(place, entry.name)),
  );
  const texts = files.map((file) => readFileSync(file, 'utf8').trim());
  return [`${name} (${license})`, ...new Set(texts)].join('\n\n');
}
