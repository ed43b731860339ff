import type JSZip from 'jszip';
import { linksPathOf, pathOfTarget } from '#shared/package-paths';

const attributeIn = (tag: string, name: string) =>
  new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`).exec(tag)?.slice(1).find(Boolean) ?? '';

export interface Link {
  /** Such as "styles". */
  kind: string;
  path: string;
}

/** The other parts of the file that a part links to. Without a part, those that the file begins with. */
export async function linksOf(zip: JSZip, part = ''): Promise<Link[]> {
  const xml = (await zip.file(linksPathOf(part))?.async('string')) ?? '';
  const links = (xml.match(/<(?:\w+:)?Relationship\s[^<>]*>/g) ?? []).map((tag) => ({
    kind: attributeIn(tag, 'Type').replace(/^.*\//, ''),
    path: pathOfTarget(attributeIn(tag, 'Target'), part),
  }));
  return links.filter(({ path }) => zip.file(path));
}
