import { dreloSiteUrlSchema } from '#contracts/drelo';

/** What surrounds an address in a text that it was copied from, and signs that nobody sees. */
const aroundAddress = /\p{Cf}|^[\s<("'“‘]+|[\s>)"'”’.,;]+$/gu;

/**
 * The site that the student means. They type its name, or copy the address of whichever page they are on, so only the
 * host matters. Undefined for what names no public host.
 */
export function typedSite(typed: string): string | undefined {
  const address = typed.replace(aroundAddress, '');
  const url = /^https?:/i.test(address) ? address : `https://${address}`;
  if (!URL.canParse(url)) return undefined;
  const { hostname, username, password } = new URL(url);
  // "canvas.school.edu@other.example" is another site than it seems.
  return username || password ? undefined : dreloSiteUrlSchema.safeParse(`https://${hostname}`).data;
}
