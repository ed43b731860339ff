// Where the links of a text lead to on the site itself. A blog may have addresses that look the same.

/** Ids, as a text may hold one that is too large for a number. */
export interface FileLink {
  id: string;
  /** The text from which the site lets the file be opened, where the site has written it into the link. */
  location: string | undefined;
}

/** The names of hosts that are the site: that which the student uses, and others that it calls itself. */
export type SiteNames = ReadonlySet<string>;

/**
 * As Canvas and its teachers write them: by the file's own address, by that of its preview in the list of files, or as
 * a player. Captures the institution, the id and the rest of the address.
 */
const file =
  /\/(?:files\/|media_attachments_iframe\/|files[^\s"'<>]{0,400}?[?&;]preview=)(?:(\d{1,9})~)?(\d{1,19})(?![\d~])([^\s"'<>)]*)/;

/** Captures the course and the page. Older texts call it a wiki page. */
const page = /\/courses\/(?:\d{1,9}~)?(\d{1,19})\/(?:pages|wiki)\/([^\s"'<>()/?#&]{1,1000})/;

/** What ends an address, or the host that one names: behind two slashes, or at its start where it is written short. */
const boundary =
  /[\s"'<>]+|(?<![^\s"'<>=(:])\/\/([^\s"'<>/?#]+)|(?<![^\s"'<>=(])([^\s"'<>=(/?#:]+)(?=(?::\d{1,5})?\/)/;

/** So far apart lie the ids of one institution from those of the next: "1~778" is file 778 of institution 1. */
const INSTITUTION = 10n ** 13n;

export const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).hostname : '');

/** What the pattern captures in each link to the site. A link without a host leads there too. */
function* linksIn(text: string, link: RegExp, site: SiteNames): Generator<string[]> {
  let isOwn = true;
  for (const match of text.matchAll(new RegExp(`${boundary.source}|${link.source}`, 'g'))) {
    const [found, named, begun = '', ...captured] = match;
    const host = named ?? (/\w\.\w/.test(begun) ? begun : undefined);
    if (host) isOwn = site.has(hostOf(`https://${host}`));
    else if (!found.startsWith('/')) isOwn = true;
    else if (isOwn) yield captured;
  }
}

export const fileLinksIn = (text: string, site: SiteNames): FileLink[] =>
  Array.from(linksIn(text, file, site), ([institution = '0', id = '', rest = '']) => ({
    id: String(BigInt(institution) * INSTITUTION + BigInt(id)),
    location: rest.match(/[?&;]location=([\w:]+)/)?.[1],
  }));

/** The names of the course's pages, as they stand in their addresses. */
export const pageLinksIn = (text: string, site: SiteNames, courseId: number): string[] =>
  Array.from(linksIn(text, page, site))
    .filter(([course]) => course === String(courseId))
    .map(([, name = '']) => decoded(name));

export function decoded(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}
