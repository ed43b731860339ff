import JSZip from 'jszip';

export type Files = Record<string, string | Uint8Array>;

export const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006';
export const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';

export async function zipOf(files: Files): Promise<Uint8Array<ArrayBuffer>> {
  const zip = new JSZip();
  for (const [path, content] of Object.entries(files)) zip.file(path, content, { createFolders: false });
  return new Uint8Array(await zip.generateAsync({ type: 'arraybuffer', compression: 'DEFLATE' }));
}

/** By id. A target that begins with "http" lies outside the package. */
export type Links = Record<string, [type: string, target: string]>;

export function linksXml(links: Links): string {
  const each = Object.entries(links).map(([id, [type, target]]) => {
    const mode = target.startsWith('http') ? 'External' : 'Internal';
    return `<Relationship Id="${id}" Type="${OFFICE}/relationships/${type}" Target="${target}" TargetMode="${mode}"/>`;
  });
  return `<Relationships xmlns="${PACKAGE}/relationships">${each.join('')}</Relationships>`;
}

/** The same package, but its list says that its last file unpacks to 3 GiB. */
export function asZipBomb(zip: Uint8Array): Uint8Array<ArrayBuffer> {
  const bomb = new Uint8Array(zip);
  const lastEntry = bomb.findLastIndex((_, at) =>
    [0x50, 0x4b, 1, 2].every((byte, i) => bomb[at + i] === byte),
  );
  new DataView(bomb.buffer).setUint32(lastEntry + 24, 3 * 2 ** 30, true);
  return bomb;
}
