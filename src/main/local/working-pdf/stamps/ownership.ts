// Whose a stamp is. Its name says which document it belongs to, which of its saves wrote it, and on which page.
import { OWN_STAMP_PREFIX } from '#contracts/pdf';

export interface StampName {
  document: string;
  save: number;
  /** The page's key, which stays the same when the page gets another number. */
  page: number;
  /** Of the ink, or of a text box. */
  id: string;
}

/** What the library knows of a document's saves. */
export interface Saves {
  document: string;
  /** The number of the last one. */
  last: number;
  /** Numbers that the file's stamps had although the library never gave them: it was restored from a backup. */
  unknown: [from: number, to: number][];
  /** Marked by an earlier version of Mivex, whose stamps name no document. */
  hasNameless: boolean;
}

const fullName = new RegExp(`^${OWN_STAMP_PREFIX}([0-9a-f-]{36}):(\\d{1,15}):(\\d{1,15}):(.*)$`, 's');
const inkOfPage = /^page-(\d{1,9})-ink$/;

/** Ghostscript 10.0 leaves encrypted bytes behind each name of a file that was protected with AES. */
const withoutRubbish = (id: string): string => /^(page-\d+-ink|[0-9a-f-]{36})/.exec(id)?.[0] ?? id;

export const nameOf = ({ document, save, page, id }: StampName): string =>
  `${OWN_STAMP_PREFIX}${document}:${save}:${page}:${id}`;

/** Returns nothing unless the stamp belongs to this document. A nameless one is from before the first numbered save. */
export function ownStamp(name: string, saves: Saves): StampName | undefined {
  const [, document = '', save, page, id = ''] = fullName.exec(name) ?? [];
  if (save === undefined) {
    if (!saves.hasNameless || !name.startsWith(OWN_STAMP_PREFIX)) return undefined;
    const earlier = withoutRubbish(name.slice(OWN_STAMP_PREFIX.length));
    return {
      document: saves.document,
      save: 0,
      page: Number(inkOfPage.exec(earlier)?.[1] ?? 0),
      id: earlier,
    };
  }
  const stamp = { document, save: Number(save), page: Number(page), id: withoutRubbish(id) };
  return isKnownSave(stamp, saves) ? stamp : undefined;
}

export const isKnownSave = (
  { document, save }: Pick<StampName, 'document' | 'save'>,
  saves: Saves,
): boolean => document === saves.document && !saves.unknown.some(([from, to]) => save >= from && save <= to);
