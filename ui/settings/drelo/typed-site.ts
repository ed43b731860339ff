import { dreloSiteUrlSchema } from '#contracts/drelo';

/** What surrounds an address in a text that it was copied from, and signs that nobody sees. */
const aroundAddress = /\p{Cf}|^[\s<("'“‘]+|[\s>)"'”’.,;]+$/gu;

function typedUrl(typed: string): URL | undefined {
  const address = typed.replace(aroundAddress, '');
  const url = /^https?:/i.test(address) ? address : `https://${address}`;
  return URL.canParse(url) ? new URL(url) : undefined;
}

/** Whether the address names a port that isn't the usual one. Without it, it may be another site. */
export const hasOwnPort = (typed: string) => !['', '443'].includes(typedUrl(typed)?.port ?? '');

/**
 * The site that the student means. They type its name, or copy the address of whichever page they are on, so only the
 * host matters. Undefined for what names no public host, or a port of its own.
 */
export function typedSite(typed: string): string | undefined {
  const url = typedUrl(typed);
  // "canvas.school.edu@other.example" is another site than it seems.
  if (!url || url.username || url.password || hasOwnPort(typed)) return undefined;
  return dreloSiteUrlSchema.safeParse(`https://${url.hostname}`).data;
}
