const QUIET_MS = 1500;
const EVERY_MS = 60_000;

interface Parts {
  textIndex: { warm(isPaused: () => boolean): Promise<void> };
  work: { track(run: () => Promise<void>): Promise<void> };
  isPaused(): boolean;
  onQuit(stop: () => void): void;
}

/** Keeps the text index current. Returns the function to call after anything that may have changed a file. */
export function warmTextIndex({ textIndex, work, isPaused, onQuit }: Parts): () => void {
  let timer: NodeJS.Timeout | undefined;
  let isWarming = false;
  let isWantedAgain = false;
  let isStopped = false;

  function scheduleAssistantIndex(): void {
    clearTimeout(timer);
    if (!isStopped) timer = setTimeout(warm, QUIET_MS).unref();
  }

  async function warm(): Promise<void> {
    if (isPaused()) return;
    isWantedAgain = isWarming;
    if (isWarming) return;
    isWarming = true;
    await work
      .track(() => textIndex.warm(isPaused))
      .catch((error) => console.error('Could not index the library:', error));
    isWarming = false;
    if (isWantedAgain) scheduleAssistantIndex();
  }

  const interval = setInterval(scheduleAssistantIndex, EVERY_MS).unref();
  onQuit(() => {
    isStopped = true;
    clearTimeout(timer);
    clearInterval(interval);
  });
  scheduleAssistantIndex();
  return scheduleAssistantIndex;
}
