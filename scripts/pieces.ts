import { resolve } from 'node:path';
import type { Rolldown } from 'vite';

type Modules = Pick<Rolldown.PluginContext, 'getModuleInfo'>;

const groups = new Map<string, Set<string>>();

/** The module and all that it imports, however far, but for what it loads later. */
function loadedWith(entry: string, modules: Modules): Set<string> {
  const known = groups.get(entry);
  if (known) return known;
  const group = new Set([resolve('ui', entry)]);
  for (const id of group) {
    for (const imported of modules.getModuleInfo(id)?.importedIds ?? []) group.add(imported);
  }
  groups.set(entry, group);
  return group;
}

/**
 * The piece of the page's script that a module goes into, or null to leave that to the bundler. It would make a file
 * of every few lines that screens share, and the browser takes a millisecond or two for each.
 */
export function pieceOf(id: string, modules: Modules): string | null {
  const isPartOf = (entry: string) => loadedWith(entry, modules).has(id);
  if (isPartOf('parser/main.ts')) return null; // a page of its own
  if (isPartOf('main.tsx')) return 'start';
  return isPartOf('courses/index.ts') && isPartOf('library/index.ts') ? 'screens' : null;
}
