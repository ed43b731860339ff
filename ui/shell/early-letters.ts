/**
 * Takes what is typed while a field is still on its way. Returns the function that gives the field the focus and the
 * letters, those of a syllable that is being composed too.
 */
export function takeEarlyLetters() {
  const catcher = document.createElement('textarea');
  catcher.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 1px; height: 1px; opacity: 0';
  let composed = Promise.resolve<unknown>(undefined);
  catcher.addEventListener('compositionstart', () => {
    composed = new Promise((resolve) => catcher.addEventListener('compositionend', resolve, { once: true }));
  });
  document.body.append(catcher);
  catcher.focus({ preventScroll: true });

  return async (field: HTMLElement | null): Promise<void> => {
    await composed;
    const letters = catcher.value;
    const isWaiting = document.activeElement === catcher;
    catcher.remove();
    if (!isWaiting) return; // the student has gone elsewhere meanwhile
    field?.focus();
    if (field && letters) document.execCommand('insertText', false, letters);
  };
}
