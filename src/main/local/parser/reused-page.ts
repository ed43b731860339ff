import { HiddenPageTimeout } from '../../platform/port.ts';
import { LIMIT_MS, type ParserPage, type WithParser } from './page.ts';

/** Long enough for the next file of a course to arrive. */
const IDLE_MS = 5000;
const NO_LIMIT_MS = 2 ** 31 - 1;

interface KeptPage {
  parser: Promise<ParserPage>;
  /** Fails once the page is gone, with the reason. */
  gone: Promise<never>;
  remove(reason?: unknown): void;
}

function keepPage(withParser: WithParser): KeptPage {
  const life = new AbortController();
  let opened: (parser: ParserPage) => void;
  const parser = new Promise<ParserPage>((resolve) => {
    opened = resolve;
  });
  const gone = withParser({ signal: life.signal, limitMs: NO_LIMIT_MS }, (page) => {
    opened(page);
    return new Promise<never>(() => {});
  });
  gone.catch(() => {}); // nobody awaits it while the page is idle
  return { parser, gone, remove: (reason) => life.abort(reason) };
}

/**
 * As `withParser`, but a page that has done its work waits a moment for more: starting a page and its engine
 * takes several times as long as reading a lecture. One that failed, or was cancelled, is never used again.
 */
export function reusingPages(withParser: WithParser): WithParser {
  const idle = new Map<KeptPage, NodeJS.Timeout>();

  function take(): KeptPage {
    const [page = keepPage(withParser)] = idle.keys();
    clearTimeout(idle.get(page));
    idle.delete(page);
    return page;
  }

  function putBack(page: KeptPage): void {
    const retire = () => {
      idle.delete(page);
      page.remove();
    };
    idle.set(page, setTimeout(retire, IDLE_MS).unref());
  }

  return async ({ signal, limitMs = LIMIT_MS }, work) => {
    signal.throwIfAborted();
    const page = take();
    const cancel = () => page.remove(signal.reason);
    const timer = setTimeout(() => page.remove(new HiddenPageTimeout()), limitMs);
    signal.addEventListener('abort', cancel);
    try {
      const parser = page.parser.then(
        (parser): ParserPage => ({
          ...parser,
          call: (...request) => parser.call(...request).finally(() => timer.refresh()), // it is only slow
        }),
      );
      const result = await Promise.race([parser.then(work), page.gone]);
      signal.throwIfAborted();
      putBack(page);
      return result;
    } catch (error) {
      page.remove(error);
      throw error;
    } finally {
      clearTimeout(timer);
      signal.removeEventListener('abort', cancel);
    }
  };
}
