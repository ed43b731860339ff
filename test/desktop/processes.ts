import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** The processes whose command line names this user-data folder: its browser's. */
export async function browserProcesses(userData: string, flag = ''): Promise<number[]> {
  const { stdout } = await promisify(execFile)('ps', ['-Aww', '-o', 'pid=,args='], { maxBuffer: 2 ** 26 });
  return stdout
    .split('\n')
    .filter((line) => line.includes(`--user-data-dir=${userData}`) && line.includes(flag))
    .map((line) => Number.parseInt(line, 10));
}
