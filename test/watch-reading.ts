// What the measurements of reading run in the page. Each function travels as text, and can use nothing around it.

/** Pixels a millisecond: about six slides a second. */
export const SCROLLING_SPEED = 2;

interface Goal {
  path?: string;
  page: number;
  marks?: number;
}

/** Goes to a lecture or scrolls to a page, and returns the time until a frame has shown its picture and marks. */
export async function timeToPicture({ path, page, marks = 0 }: Goal): Promise<number> {
  const box = `[data-page="${page}"]`;
  const start = performance.now();
  if (path) history.pushState({}, '', path);
  else document.querySelector(box)?.scrollIntoView();
  do {
    await new Promise(requestAnimationFrame);
    if (performance.now() - start > 30_000) throw new Error(`Page ${page} was not drawn.`);
  } while (
    !document.querySelector(`${box} canvas`) ||
    document.querySelectorAll(`${box} [data-mark]`).length < marks
  );
  await new Promise((resolve) => setTimeout(resolve));
  return performance.now() - start;
}

export async function framesOfScrolling(speed: number): Promise<number[]> {
  const area = document.querySelector('[data-scroll-memory="pdf"]');
  const frames: number[] = [];
  let last = await new Promise(requestAnimationFrame);
  for (let top = 0; area && top < area.scrollHeight - area.clientHeight; ) {
    area.scrollTop = top;
    const now = await new Promise(requestAnimationFrame);
    frames.push(now - last);
    top += speed * (now - last);
    last = now;
  }
  return frames;
}
