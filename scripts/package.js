// Makes the one file from which a student installs Mivex on a system like this one.
import { spawnSync } from 'node:child_process';

function run(...command) {
  const { status } = spawnSync(process.execPath, command, { stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
}

run('scripts/set-up.js');
run('node_modules/vite/bin/vite.js', 'build', '--mode', 'real-use', '--logLevel', 'warn');
console.log('Packing …');
const { runnerImport } = await import('vite');
const { makePackage } = (await runnerImport('./scripts/package/index.ts')).module;
console.log(`Open ${await makePackage('dist/package')} to install Mivex.`);
