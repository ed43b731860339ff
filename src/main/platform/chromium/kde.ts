import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

export const isKdeOnWayland = () =>
  Boolean(process.env.WAYLAND_DISPLAY && process.env.XDG_CURRENT_DESKTOP?.includes('KDE'));

/**
 * KDE only marks a window that wants to come to the front after the student has used another program. Its
 * own search, which finds windows by their titles, brings one there.
 */
export async function raiseInKde(title: string): Promise<void> {
  const search = async (method: string, ...values: string[]) => {
    const options = ['--session', '--print-reply', '--dest=org.kde.KWin', '/WindowsRunner'];
    const call = [`org.kde.krunner1.${method}`, ...values.map((value) => `string:${value}`)];
    return (await promisify(execFile)('dbus-send', [...options, ...call])).stdout;
  };
  const found = (await search('Match', title)).matchAll(/string "(.+)"\n\s*string "(.+)"\n/g);
  const [, id] = [...found].find(([, , name]) => name === title) ?? [];
  if (id) await search('Run', id, '');
}
