import type { DreloSource } from '#contracts/drelo';
import { getLocale } from '#messages/text';
import { changeDrelo } from './drelo.ts';
import { announce } from './events.ts';

/** The student agrees to the date and size that they were shown: the host refuses a file that has changed since. */
export async function downloadCourseFile({ id, updatedAt, sizeBytes }: DreloSource): Promise<void> {
  await changeDrelo({ action: 'download', sourceId: id, updatedAt, sizeBytes });
  announce('desktop:library-changed');
}

/** Shows the downloaded file in Finder: that version of it, or else the newest. */
export const revealCourseFile = (sourceId: string, versionHash?: string) =>
  changeDrelo({ action: 'open', sourceId, versionHash });

/** Has a downloaded Word or Hangul file converted. Returns the id of its first document. */
export async function convertCourseFile({ id, versions }: DreloSource): Promise<string | undefined> {
  const versionHash = versions.at(-1)?.hash;
  if (!versionHash) return undefined;
  const { sources } = await changeDrelo({
    action: 'convert-office',
    sourceId: id,
    versionHash,
    locale: getLocale(),
  });
  announce('desktop:library-changed');
  return sources.find((source) => source.id === id)?.versions.at(-1)?.documentIds[0];
}
