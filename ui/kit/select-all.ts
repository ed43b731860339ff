/** Select All selects the text in which the student has clicked, never the interface around it. */
export function limitSelectAll(): void {
  document.addEventListener('selectstart', (event) => {
    if (event.target !== document.body) return; // a field, or the pointer
    event.preventDefault();
    const caret = getSelection()?.anchorNode;
    const text = (caret instanceof Element ? caret : caret?.parentElement)?.closest('.study-prose, article');
    if (text) getSelection()?.selectAllChildren(text);
  });
}
