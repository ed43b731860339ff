import { text } from '#messages/text';

/** What may be wrong with the browser that shows the window. */
export const browserFailures = {
  browserMissing: text(
    'Mivex shows its window in Google Chrome or Chromium, and this computer has neither. Install Google Chrome from google.com/chrome, then open Mivex again.',
    'Mivex 창을 열려면 Google Chrome이나 Chromium이 필요한데, 이 컴퓨터에는 둘 다 없어요. google.com/chrome에서 Google Chrome을 설치한 뒤 Mivex를 다시 열어 주세요.',
  ),
  browserIsSnap: text(
    'The Chromium on this computer is a snap, which isn’t allowed to open Mivex’s folder. Install Google Chrome from google.com/chrome, then open Mivex again. You can keep Chromium.',
    '이 컴퓨터의 Chromium은 Snap으로 설치되어 있어서 Mivex 폴더를 열 수 없어요. google.com/chrome에서 Google Chrome을 설치한 뒤 Mivex를 다시 열어 주세요. Chromium은 지우지 않아도 돼요.',
  ),
  browserEnded: text(
    'The browser that shows Mivex’s window has stopped. Open Mivex again. If that doesn’t help, update the browser or install Google Chrome from google.com/chrome.',
    'Mivex 창을 보여 주는 브라우저가 멈췄어요. Mivex를 다시 열어 주세요. 계속 멈추면 브라우저를 업데이트하거나 google.com/chrome에서 Google Chrome을 설치해 주세요.',
  ),
};
