// Shows the frame as the last start first drew it, until the program draws it anew and obeys the last click.
{
  const { style, html } = JSON.parse(localStorage.getItem('mivex:first-frame') ?? '{}');
  const isHome = ['/', '/courses'].includes(location.pathname) && !location.search;
  if (isHome && style === document.querySelector('link[rel="stylesheet"]')?.href) {
    document.documentElement.classList.add(matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light');
    const root = document.getElementById('root');
    root.innerHTML = html;
    // By name: the program may draw other controls beside it.
    const nameOf = (control) => control.ariaLabel ?? control.textContent;
    let clicked;
    root.firstElementChild.addEventListener('click', ({ target }) => {
      const control = target.closest('a, button');
      clicked = control ? nameOf(control) : undefined;
    });
    new MutationObserver((_, observer) => {
      const controls = [...root.querySelectorAll('a, button')];
      if (!controls.length) return;
      observer.disconnect();
      controls.find((control) => nameOf(control) === clicked)?.click();
    }).observe(root, { childList: true });
  }
}
