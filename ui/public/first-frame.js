// The usual letters load before the first layout, which would else search the system's fonts for stand-ins.
for (const face of document.fonts) if (face.family.includes('Pretendard Variable')) face.load();

// Shows the frame as the last start first drew it, until the program draws it anew and obeys the last click.
{
  const { style, html } = JSON.parse(localStorage.getItem('mivex:first-frame') ?? '{}');
  const isHome = ['/', '/courses'].includes(location.pathname) && !location.search;
  if (isHome && style === document.querySelector('link[rel="stylesheet"]')?.href) {
    document.documentElement.classList.add(matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light');
    const root = document.getElementById('root');
    root.innerHTML = html;
    // By name: the program may draw other controls beside it.
    const nameOf = (button) => button.ariaLabel ?? button.textContent;
    let clicked;
    root.firstElementChild.addEventListener('click', ({ target }) => {
      const control = target.closest('[data-href], button');
      const { href } = control?.dataset ?? {};
      clicked = control && !href ? nameOf(control) : undefined;
      // The program starts there, or turns to it.
      if (href && href !== location.pathname + location.search) history.pushState(null, '', href);
    });
    new MutationObserver((_, observer) => {
      const buttons = [...root.querySelectorAll('button')];
      if (!buttons.length) return;
      observer.disconnect();
      buttons.find((button) => nameOf(button) === clicked)?.click();
    }).observe(root, { childList: true });
  }
}
