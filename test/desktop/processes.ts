import { execFile, execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { promisify } from 'node:util';

/** The processes whose command line names this user-data folder: its browser's. */
export async function browserProcesses(userData: string, flag = ''): Promise<number[]> {
  const { stdout } = await promisify(execFile)('ps', ['-Aww', '-o', 'pid=,args='], { maxBuffer: 2 ** 26 });
  return stdout
    .split('\n')
    .filter((line) => line.includes(`--user-data-dir=${userData}`) && line.includes(flag))
    .map((line) => Number.parseInt(line, 10));
}

/** Where the system can tell, memory that processes share counts only in part for each. */
export function megabytesOf(pid: number): number {
  const shares = `/proc/${pid}/smaps_rollup`;
  const kilobytes = existsSync(shares)
    ? /^Pss:\s+(\d+)/m.exec(readFileSync(shares, 'utf8'))?.[1]
    : execFileSync('ps', ['-o', 'rss=', '-p', String(pid)], { encoding: 'utf8' });
  return Number(kilobytes) / 1024;
}
