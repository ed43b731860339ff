/*
 * Tests file storage through the page's own client, so each request passes the same checks as one
 * from the app. Each test opens a backend of its own and looks at the answers, and where these
 * can't show enough, at the disk itself. They cover overwriting, path and size limits, failed
 * uploads and the clearing of half-written files.
 */
import { randomUUID } from 'node:crypto';
import { readdirSync, statSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { MAX_FILE_BYTES } from '#contracts/fields';
import { dataOf } from '#contracts/local-client';
import { openLocalBackend } from '../../../test/local-backend.ts';
import { removeLeftovers, temporaryPathFor } from './atomic.ts';

function openBucket() {
  const { page, files, user_id } = openLocalBackend();
  return { bucket: page.storage.from('documents'), files, me: user_id };
}

test('a file is stored privately, replaced only when asked, listed and removed', async () => {
  const { bucket, files, me } = openBucket();
  const path = `${me}/week/a.pdf`;
  const read = async () => new TextDecoder().decode(await dataOf(bucket.download(path)));
  expect(await dataOf(bucket.list(`${me}/week`))).toEqual([]);
  expect(await dataOf(bucket.upload(path, new Blob(['first'])))).toEqual({ path });
  // The mask drops the file type bits and leaves the permissions: the owner alone may read and
  // write.
  expect(statSync(files.documentPath(path)).mode & 0o777).toBe(0o600);

  expect((await bucket.upload(path, new Blob(['second']))).error).toEqual({ message: 'File already exists' });
  expect(await read()).toBe('first');
  await bucket.upload(path, new Blob(['second']), { upsert: true });
  expect(await read()).toBe('second');

  await bucket.upload(`${me}/week/inner/b.pdf`, new Blob(['b']));
  // `inner` is missing from the answer because folders are not listed.
  expect(await dataOf(bucket.list(`${me}/week`))).toEqual([{ name: 'a.pdf' }]);
  // The missing file comes first, to show that it neither fails the request nor stops the removal
  // of the next.
  expect(await dataOf(bucket.remove([`${me}/missing.pdf`, path]))).toEqual([]);
  await expect(read()).rejects.toMatchObject({ code: 'pdfMissing' });
});

test('no path leaves the profile’s part of the bucket', async () => {
  const { bucket, files, me } = openBucket();
  // Each path breaks one rule. `${me}x/a` would pass a prefix check that left out the slash, and
  // the last one lies in another profile's part.
  const paths = [
    '',
    me,
    `${me}/`,
    `${me}//a`,
    `${me}/./a`,
    `${me}/../a`,
    `${me}/a\\b`,
    `${me}/a\0`,
    `/${me}/a`,
    `${me}x/a`,
    `${randomUUID()}/a`,
  ];
  for (const path of paths) {
    const answers = await Promise.all([
      bucket.upload(path, new Blob(['a'])),
      bucket.download(path),
      bucket.list(path),
      bucket.remove([path]),
    ]);
    for (const { error } of answers) expect(error?.message, path).toBe('Invalid local file path');
  }
  // Names are not URL-decoded, so this is a plain name and not a step upwards.
  await bucket.upload(`${me}/%2e%2e`, new Blob(['a']));
  expect(readdirSync(`${files.directory}/documents/${me}`)).toEqual(['%2e%2e']);
});

test.each([0, MAX_FILE_BYTES + 1])('a file of %i bytes is refused', async (size) => {
  const { bucket, me } = openBucket();
  expect((await bucket.upload(`${me}/a.pdf`, new Uint8Array(size))).error?.message).toBe(
    'Invalid or oversized file',
  );
});

test('a Korean name as long as the disk allows is stored, and a failed upload leaves nothing behind', async () => {
  const { bucket, me } = openBucket();
  // Each syllable takes 3 bytes in UTF-8, so the name has 83 × 3 + 4 = 253 bytes, close to the
  // usual limit of 255. A temporary name that merely added a longer suffix to it would not fit.
  const name = `${'강'.repeat(83)}.pdf`;
  expect((await bucket.upload(`${me}/week/${name}`, new Blob(['a']))).error).toBeNull();
  await bucket.upload(`${me}/week/folder/a.pdf`, new Blob(['a']));
  // A folder already has this name, so the file can't take its place even with `upsert`. The
  // listing then shows that no temporary file stayed behind.
  expect((await bucket.upload(`${me}/week/folder`, new Blob(['a']), { upsert: true })).error).not.toBeNull();
  expect(await dataOf(bucket.list(`${me}/week`))).toEqual([{ name }]);
});

test('half-written files of an earlier run are removed, and nothing else', async () => {
  const { files, me } = openBucket();
  // The second is a finished file whose name merely looks temporary, and it must survive.
  const stored = [
    `${me}/a.pdf`,
    `${me}/drelo/${randomUUID()}.tmp`,
    `${me}/drelo/${randomUUID()}/${'강'.repeat(83)}.hwp`,
  ];
  for (const path of stored) files.write('documents', path, Buffer.from('whole'));
  const all = () => readdirSync(files.directory, { recursive: true }).sort();
  const before = all();
  for (const path of stored) writeFileSync(temporaryPathFor(files.documentPath(path)), 'half');

  // The limit lies before the half-written files were made, so all three stay, as those of a write
  // still under way must. The next call's limit lies after them, and they go.
  await removeLeftovers(files.directory, Date.now() - 60_000);
  expect(all()).toHaveLength(before.length + stored.length);
  await removeLeftovers(files.directory, Date.now() + 60_000);
  expect(all()).toEqual(before);
});
