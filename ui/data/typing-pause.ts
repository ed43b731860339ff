const PAUSE_MS = 800;
/** Whoever types on without a pause would lose all of it in a crash. */
const LONGEST_UNSAVED_MS = 3000;

/** Calls `save` once the student pauses, and every few seconds without a pause. */
export function createTypingPause(save: () => void) {
  let pause: ReturnType<typeof setTimeout> | undefined;
  let longest: ReturnType<typeof setTimeout> | undefined;

  /** Until the next letter: what was typed is being saved already. */
  function end(): void {
    clearTimeout(pause);
    clearTimeout(longest);
    longest = undefined;
  }

  function endAndSave(): void {
    end();
    save();
  }

  return {
    end,
    noteTyping(): void {
      clearTimeout(pause);
      pause = setTimeout(endAndSave, PAUSE_MS);
      longest ??= setTimeout(endAndSave, LONGEST_UNSAVED_MS);
    },
  };
}
