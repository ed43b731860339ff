import type { ToolProps } from './inputs.ts';

const LONGEST_OPENING_MS = 10_000;

/** A large document may still be opening when notes, cards or questions are asked for. */
export async function openedSource(sourceRef: ToolProps['sourceRef']) {
  const givesUpAt = Date.now() + LONGEST_OPENING_MS;
  while (!sourceRef.current && Date.now() < givesUpAt) await new Promise(requestAnimationFrame);
  return sourceRef.current;
}
