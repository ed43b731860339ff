/** Canvas serves a file under such paths, and counts a visit. */
const servedFile = /^\/(?:(?:courses|groups|users)\/[\d~]+\/)?(?:files\/[\d~]+|file_contents)(?:\/|$)/;

/** Canvas names the student by it on the domain that it keeps for files. */
const VERIFIER = 'sf_verifier';

/** Canvas's own address. Behind a proxy, it may take itself for an http one; nothing is ever sent to those. */
export function encrypted(url: URL, site: URL): URL {
  const isCanvas = url.hostname === site.hostname || url.searchParams.has(VERIFIER);
  if (url.protocol === 'http:' && isCanvas) url.protocol = 'https:';
  return url;
}

/** What one download remembers from host to host, as a browser would. */
export class DownloadSession {
  readonly #canvasOrigins: Set<string>;
  readonly #cookies = new Map<string, Map<string, string>>();

  constructor(site: string) {
    this.#canvasOrigins = new Set([site]);
  }

  /** A preview is no visit. A storage has signed its addresses as they stand, on the site's own host too. */
  asPreview(url: URL): void {
    const isNamed = url.searchParams.has(VERIFIER);
    if (isNamed) this.#canvasOrigins.add(url.origin);
    if (isNamed || (this.#canvasOrigins.has(url.origin) && servedFile.test(url.pathname)))
      url.searchParams.set('preview', '1');
  }

  /** Canvas sends a text only to who comes back with the cookies that it has just set. */
  cookiesFor({ origin }: URL): { Cookie?: string } {
    const cookies = [...(this.#cookies.get(origin) ?? [])];
    return cookies.length > 0 ? { Cookie: cookies.map((pair) => pair.join('=')).join('; ') } : {};
  }

  keepCookies({ origin }: URL, answer: Response): void {
    const cookies = this.#cookies.get(origin) ?? new Map<string, string>();
    for (const cookie of answer.headers.getSetCookie()) {
      const [, name, value] = cookie.match(/^\s*([^=;]+)=([^;]*)/) ?? [];
      if (name && value !== undefined) cookies.set(name.trim(), value.trim());
    }
    this.#cookies.set(origin, cookies);
  }
}
