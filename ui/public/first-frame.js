// Shows the frame as the last start first drew it, until the program draws it anew and obeys the last click.
{
  const { style, html } = JSON.parse(localStorage.getItem('mivex:first-frame') ?? '{}');
  const isHome = ['/', '/courses'].includes(location.pathname) && !location.search;
  if (isHome && style === document.querySelector('link[rel="stylesheet"]')?.href) {
    document.documentElement.classList.add(matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light');
    const root = document.getElementById('root');
    root.innerHTML = html;
    const controls = () => [...root.querySelectorAll('a, button')];
    let clicked = -1;
    root.firstElementChild.addEventListener('click', ({ target }) => {
      clicked = controls().indexOf(target.closest('a, button'));
    });
    new MutationObserver((_, observer) => {
      if (!controls().length) return;
      observer.disconnect();
      controls()[clicked]?.click();
    }).observe(root, { childList: true });
  }
}
