import { execFileSync } from 'node:child_process';
import { createHash, createPrivateKey, createPublicKey, sign } from 'node:crypto';
import { createReadStream, readdirSync, readFileSync } from 'node:fs';
import { stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import {
  archiveOf,
  feedFile,
  readRelease,
  signedText,
  writeSettings,
} from '../../src/main/updates/release.ts';

/** What whoever publishes Mivex has set. Without it, packages have no feed. */
export interface Publisher {
  /** The web folder that their packages ask for updates. */
  url: string;
  privateKey: string;
  notes: string;
}

export function readPublisher(env = process.env): Publisher | undefined {
  const { MIVEX_UPDATE_URL: url, MIVEX_UPDATE_KEY: keyFile, MIVEX_UPDATE_NOTES: notesFile } = env;
  if (!url && !keyFile) return;
  if (!url || !keyFile)
    throw new Error('Updates need both an address (MIVEX_UPDATE_URL) and a key (MIVEX_UPDATE_KEY).');
  if (!URL.canParse(url) || !/^https?:/i.test(url))
    throw new Error(`MIVEX_UPDATE_URL is no address that begins with https:// or http://: ${url}`);
  const notes = notesFile ? readFileSync(notesFile, 'utf8').trim() : '';
  if (notes.length > 4000)
    throw new Error('The notes may have 4000 characters: students see no more of them.');
  return { url, privateKey: readFileSync(keyFile, 'utf8'), notes };
}

/** Of the pair, the package gets the public key alone. */
const publicKeyOf = ({ privateKey }: Publisher) =>
  createPublicKey(privateKey).export({ type: 'spki', format: 'der' }).toString('base64');

/** Has a version ask for updates. Call it before the version is packed. */
export const addFeed = (folder: string, publisher: Publisher): Promise<void> =>
  writeFile(
    join(folder, 'app-update.yml'),
    writeSettings({ url: publisher.url, publicKey: publicKeyOf(publisher) }),
  );

/** Writes the version's archive, and the feed that offers it. Both belong into the web folder. */
export async function writeUpdate(folder: string, target: string, publisher: Publisher): Promise<void> {
  const version = readFileSync(join(folder, 'version'), 'utf8').trim();
  const file = archiveOf(version);
  const archive = join(target, file);
  const env = { ...process.env, COPYFILE_DISABLE: '1' }; // a Mac would add files of its own
  // The format has no room for the high account numbers that some companies and universities give out.
  const owner = process.platform === 'darwin' ? ['--uid', '0', '--gid', '0'] : ['--owner=0', '--group=0'];
  const options = ['--format=ustar', ...owner, '-czf', archive, '-C', folder];
  execFileSync('tar', [...options, ...readdirSync(folder)], { env });
  const hash = createHash('sha512');
  await pipeline(createReadStream(archive), hash);
  const { size } = await stat(archive);
  const release = { version, notes: publisher.notes, file, size, sha512: hash.digest('base64') };
  const signature = sign(null, signedText(release), createPrivateKey(publisher.privateKey)).toString(
    'base64',
  );
  const feed = writeSettings({ ...release, signature });
  readRelease(feed, publicKeyOf(publisher)); // otherwise nobody could update
  await writeFile(join(target, feedFile), feed);
}
