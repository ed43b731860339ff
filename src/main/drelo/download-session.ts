/** Canvas serves a file under such paths, and counts a visit. */
const servedFile = /^\/(?:(?:courses|groups|users)\/[\d~]+\/)?(?:files\/[\d~]+|file_contents)(?:\/|$)/;

/** Canvas names the student by it on the domain that it keeps for files. */
const VERIFIER = 'sf_verifier';

/** What one request remembers on its way from host to host, as a browser would. */
export class DownloadSession {
  /** Those of Canvas itself: the site and, once it has sent the download there, its domain for files. */
  readonly #canvasHosts: Set<string>;
  readonly #cookies = new Map<string, Map<string, string>>();

  constructor(canvasHosts: Set<string>) {
    this.#canvasHosts = canvasHosts;
  }

  /** Behind a proxy, Canvas may take its own addresses for http ones. Nothing is ever sent to those. */
  encrypted(url: URL): URL {
    if (url.searchParams.has(VERIFIER)) this.#canvasHosts.add(url.hostname);
    if (url.protocol === 'http:' && this.#canvasHosts.has(url.hostname)) url.protocol = 'https:';
    return url;
  }

  /** A preview is no visit. A storage has signed its addresses as they stand, on the site's own host too. */
  asPreview(url: URL): void {
    const isServed = this.#canvasHosts.has(url.hostname) && servedFile.test(url.pathname);
    if (isServed || url.searchParams.has(VERIFIER)) url.searchParams.set('preview', '1');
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
