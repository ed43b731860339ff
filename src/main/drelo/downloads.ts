import { DRELO_DOWNLOAD_DOMAINS, DRELO_ORIGIN, DRELO_STORAGE_HOST } from '#contracts/build-settings';
import type { DreloSource } from '#contracts/drelo';
import { MAX_FILE_BYTES } from '#contracts/fields';
import { isPlainHttps, isPublicHost } from '#shared/urls';

export const AUTO_DOWNLOAD_BYTES = 20 * 1024 * 1024;
export const MANUAL_DOWNLOAD_BYTES = MAX_FILE_BYTES;

const videoName = /\.(?:mp4|m4v|mov|webm|avi|mkv|wmv|mpg|mpeg|ogv|3gp)$/i;

/** Where a download may begin. Those of a link in a text, which anybody may have written, begin nowhere else. */
export function allowedDownload(url: URL, origin = DRELO_ORIGIN): boolean {
  if (!isPlainHttps(url) || url.port) return false;
  const isUnder = (domain: string) => `.${url.hostname}`.endsWith(`.${domain}`);
  return url.origin === origin || url.hostname === DRELO_STORAGE_HOST || DRELO_DOWNLOAD_DOMAINS.some(isUnder);
}

/** Where the site may send a download on. Many universities keep a domain of their own for it. */
export const mayServeDownload = (url: URL) => isPlainHttps(url) && isPublicHost(url.hostname);

/** Videos, large files and files of unknown size wait until the student asks for them. */
export function needsManualDownload({
  mime,
  title,
  sizeBytes,
}: Pick<DreloSource, 'mime' | 'title' | 'sizeBytes'>): boolean {
  const isVideo = /^video\//i.test(mime) || videoName.test(title.trim());
  return isVideo || sizeBytes === undefined || sizeBytes >= AUTO_DOWNLOAD_BYTES;
}
