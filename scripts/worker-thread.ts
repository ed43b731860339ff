import { randomUUID } from 'node:crypto';
import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { basename, dirname, relative, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build, type Plugin, type Rolldown } from 'vite';
import { outsideModules } from './outside-modules.ts';

/**
 * A placeholder for the relative path to the build's top folder. It is replaced once the importing file's place is
 * known.
 */
const outputFolder = '__OUTPUT_FOLDER__';

/** Lets the host import the address of a worker thread's script: `import url from './worker/main.ts?thread'`. */
export function workerThread(): Plugin {
  return {
    name: 'worker-thread',
    async load(id) {
      if (!id.endsWith('?thread')) return;
      const entry = id.slice(0, -'?thread'.length);
      const result = (await build({
        configFile: false,
        logLevel: 'warn',
        ssr: { noExternal: true, external: outsideModules.threads }, // one file loads quicker
        build: { write: false, ssr: entry },
      })) as Rolldown.RolldownOutput;
      const [{ code, moduleIds }, ...others] = result.output;
      if (others.length) throw new Error(`${basename(dirname(entry))} needs more files than its script.`);
      for (const file of moduleIds) this.addWatchFile(file);
      const fileName = `${basename(dirname(entry))}-${basename(entry, '.ts')}.mjs`;
      if (this.environment.mode === 'build') {
        this.emitFile({ type: 'prebuilt-chunk', fileName, code });
        return `export default new URL('${outputFolder}/${fileName}', import.meta.url)`;
      }

      // Tests run unbuilt. The script must lie where it finds the packages, and never be seen half written.
      const path = resolve('node_modules/.cache/threads', fileName);
      const temporary = `${path}.${randomUUID()}`;
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(temporary, code);
      renameSync(temporary, path);
      return `export default new URL(${JSON.stringify(pathToFileURL(path))})`;
    },
    renderChunk: (code, { fileName }) =>
      code.includes(outputFolder)
        ? code.replaceAll(outputFolder, relative(dirname(fileName), '.') || '.')
        : null,
  };
}
