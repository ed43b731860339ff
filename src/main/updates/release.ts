import { createPublicKey, verify } from 'node:crypto';

/** What the feed tells of the newest version. */
export interface Release {
  version: string;
  notes: string;
  /** The archive, beside the feed's file. */
  file: string;
  size: number;
  sha512: string;
}

const { platform, arch } = process;
const system = `${platform === 'darwin' ? 'mac' : platform}${arch === 'x64' ? '' : `-${arch}`}`;

/** Each kind of machine has a feed of its own, in the same folder. */
export const feedFile = `latest-${system}.yml`;
/** Many servers label a .gz as an encoding, which `fetch` undoes: its hash would be another. */
export const archiveOf = (version: string) => `mivex-${version}-${system}.bin`;

/** One signature covers all of it, so that no part of an old release can pass for one of the new. */
export const signedText = ({ version, notes, file, size, sha512 }: Release) =>
  Buffer.from(JSON.stringify([version, notes, file, size, sha512]));

/** Reads lines of `name: value`. A text that needs it stands in quotes, as in JSON. */
export function readSettings(text: string): Record<string, string> {
  const settings: Record<string, string> = {};
  for (const line of text.split('\n')) {
    const [name = ''] = line.split(':', 1);
    const value = line.slice(name.length + 1).trim();
    if (name && value) settings[name] = value.startsWith('"') ? String(JSON.parse(value)) : value;
  }
  return settings;
}

export const writeSettings = (settings: object) =>
  Object.entries(settings)
    .map(([name, value]) => `${name}: ${JSON.stringify(value)}\n`)
    .join('');

/** Fails unless the owner of the key has signed it for this kind of machine. */
export function readRelease(text: string, publicKey: string): Release {
  const { version = '', notes = '', file = '', size, sha512 = '', signature = '' } = readSettings(text);
  const release = { version, notes, file, size: Number(size), sha512 };
  const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' });
  // Named, so that no other kind of key is taken for one.
  if (key.asymmetricKeyType !== 'ed25519') throw new Error('The key for updates is of another kind.');
  if (!verify(null, signedText(release), key, Buffer.from(signature, 'base64')))
    throw new Error('The update isn’t signed with the key of this package.');
  if (file !== archiveOf(version)) throw new Error(`The update is for another system: ${file}`);
  return release;
}

/** Of two versions that are three numbers each. */
export function isNewer(version: string, other: string): boolean {
  const [numbers, others] = [version, other].map((text) => text.split('.').map(Number));
  const difference = numbers?.map((number, place) => number - (others?.[place] ?? 0)).find(Boolean);
  return (difference ?? 0) > 0;
}
