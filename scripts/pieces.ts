import { resolve } from 'node:path';
import type { Rolldown } from 'vite';

type Modules = Pick<Rolldown.PluginContext, 'getModuleInfo'>;

/** By build, since the next one may have other imports. */
const groupsOf = new WeakMap<Modules, Map<string, Set<string>>>();

/** The module and all that it imports, however far; with `later` also what it loads only at need. */
function loadedWith(entry: string, modules: Modules, { later = false } = {}): Set<string> {
  const groups = groupsOf.get(modules) ?? new Map<string, Set<string>>();
  groupsOf.set(modules, groups);
  const known = groups.get(entry);
  if (known) return known;
  const group = new Set([resolve('ui', entry)]);
  for (const id of group) {
    const { importedIds = [], dynamicallyImportedIds = [] } = modules.getModuleInfo(id) ?? {};
    for (const imported of later ? [...importedIds, ...dynamicallyImportedIds] : importedIds)
      group.add(imported);
  }
  groups.set(entry, group);
  return group;
}

/**
 * The piece of the page's script that a module goes into, or null to leave that to the bundler. It would make a file
 * of every few lines that screens share, and the browser takes a millisecond or two for each.
 */
export function pieceOf(id: string, modules: Modules): string | null {
  // The parser is a page of its own, in which the window's scripts may not run.
  if (loadedWith('parser/main.ts', modules, { later: true }).has(id)) return null;
  const isPartOf = (entry: string) => loadedWith(entry, modules).has(id);
  if (isPartOf('main.tsx')) return 'start';
  return isPartOf('courses/index.ts') && isPartOf('library/index.ts') ? 'screens' : null;
}
