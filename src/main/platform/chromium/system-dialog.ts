import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const appleScript = [
  'on run argv',
  'display alert (item 1 of argv) message (item 2 of argv) as critical',
  'end run',
].flatMap((line) => ['-e', line]);

/** Each takes the texts as they are. */
const programs: [name: string, options: (title: string, text: string) => string[]][] = [
  ['osascript', (title, text) => [...appleScript, '--', title, text]],
  ['zenity', (title, text) => ['--error', '--no-markup', `--title=${title}`, `--text=${text}`]],
  ['kdialog', (title, text) => ['--title', title, '--error', text]],
];

/** Shows a message without a browser. Settles when the student has closed it; fails where no program can show it. */
export async function showDialog(title: string, text: string): Promise<void> {
  const env = { ...process.env, LC_ALL: 'C.UTF-8' }; // one that isn't installed would cost them the Korean letters
  for (const [name, options] of programs) {
    try {
      await promisify(execFile)(name, options(title, text), { env });
      return;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') return; // closed with another button
    }
  }
  throw new Error('No program shows a message without a browser.');
}
