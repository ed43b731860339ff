import { type Locale, text } from '#messages/text';
import type { MainWindow } from '../main-window.ts';

const notStarted = text('Mivex {version} couldn’t start', 'Mivex {version} 버전을 시작하지 못했어요');
const olderRuns = text(
  'The version before it is open instead. All your work is here.',
  '대신 이전 버전을 열었어요. 작업한 내용은 모두 그대로 있어요.',
);
const goOn = text('Continue', '계속하기');

/** A newer version has crashed, so that this one runs. */
export async function tellOfCrash(window: MainWindow, version: string, locale: Locale): Promise<void> {
  await window.ask({
    message: notStarted({ version }, { locale }),
    detail: olderRuns({}, { locale }),
    buttons: [goOn({}, { locale })],
  });
}
