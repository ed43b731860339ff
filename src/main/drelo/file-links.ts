/** Ids, as a text may hold one that is too large for a number. */
interface FileLink {
  id: string;
  /** The text from which the site lets the file be opened, where the site has written it into the link. */
  location: string | undefined;
}

/**
 * As Canvas and its teachers write them: by the file's own address, by that of its preview in the list of files, or as
 * a player. Captures the institution, the id and the rest of the address.
 */
const links =
  /\/(?:files\/|media_attachments_iframe\/|files[^\s"'<>]{0,400}?[?&;]preview=)(?:(\d{1,9})~)?(\d{1,19})(?![\d~])([^\s"'<>)]*)/g;

/** So far apart lie the ids of one institution from those of the next: "1~778" is file 778 of institution 1. */
const INSTITUTION = 10n ** 13n;

export const fileLinksIn = (text: string): FileLink[] =>
  Array.from(text.matchAll(links), ([, institution = '0', id = '', rest = '']) => ({
    id: String(BigInt(institution) * INSTITUTION + BigInt(id)),
    location: rest.match(/[?&;]location=([\w:]+)/)?.[1],
  }));
