// On Wayland, KDE leaves a new window as large as it asks to be, even if its buttons then lie outside the screen. On X11
// it maximises such a window, as GNOME does on both.
import type { Session } from './browser.ts';

interface Size {
  width: number;
  height: number;
}

export async function allScreens(page: Session): Promise<Size[]> {
  const { screenInfos } = await page.send('Emulation.getScreenInfos');
  return screenInfos;
}

/** The browser learns which screen it is on when its window has appeared there. */
export async function ownScreen(page: Session): Promise<Size[]> {
  const { result } = await page.send('Runtime.evaluate', {
    expression: `new Promise((resolve) => {
      const answer = () => resolve([{ width: screen.width, height: screen.height }]);
      if (document.readyState === 'complete') answer();
      else addEventListener('load', answer);
    })`,
    awaitPromise: true,
    returnByValue: true,
  });
  return result.value;
}

/** What a title bar and a panel take, which Wayland doesn't tell. */
const heightOfBars = 80;

/** For a window that none of the screens can hold: a size that it can go back to once it is maximised. */
export function smallerSize({ width = 0, height = 0 }: Partial<Size>, screens: Size[]): Size | undefined {
  const [first] = screens;
  const holds = (screen: Size) => screen.width >= width && screen.height >= height + heightOfBars;
  if (!first || screens.some(holds)) return;
  return {
    width: Math.min(width, Math.round(first.width * 0.8)),
    height: Math.min(height, Math.round(first.height * 0.8)),
  };
}
