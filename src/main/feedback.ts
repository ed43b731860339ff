import { FEEDBACK_ADDRESS } from '#contracts/build-settings';
import { type Locale, text } from '#messages/text';
import { version } from '../../package.json';
import type { Host } from './host.ts';

const subject = text('Mivex feedback', 'Mivex 사용 의견');
const questions = [
  text(
    'What went wrong, or what would you like us to improve?',
    '어떤 문제가 있었나요? 바라는 기능이나 개선점이 있다면 알려 주세요.',
  ),
  text(
    'If you ran into a problem, what were you doing when it happened?',
    '문제가 있었다면, 어떤 작업을 하다가 발생했나요?',
  ),
  text(
    'If you can, please attach a screenshot that shows the problem. Feel free to crop or blur any personal information.',
    '가능하다면 문제가 보이는 화면을 캡처해 첨부해 주세요. 개인정보가 보이는 부분은 잘라내거나 가려도 괜찮아요.',
  ),
];
const versionLine = text('Mivex version: {version}', 'Mivex 버전: {version}');
const noMailApp = text('Couldn’t open your mail app', '메일 앱을 열 수 없어요');
const writeTo = text('You can send feedback to {address}.', '{address}으로 의견을 보내 주세요.');
const ok = text('OK', '확인');

/** Opens a new message in the system's mail app, or tells the student where to write. */
export async function writeFeedback({ desktop, window }: Host, locale: Locale): Promise<void> {
  const paragraphs = [...questions.map((ask) => ask({}, { locale })), versionLine({ version }, { locale })];
  const [title, body] = [subject({}, { locale }), paragraphs.join('\r\n'.repeat(3))].map(encodeURIComponent);
  try {
    await desktop.openExternal(`mailto:${FEEDBACK_ADDRESS}?subject=${title}&body=${body}`);
  } catch {
    await window.ask({
      message: noMailApp({}, { locale }),
      detail: writeTo({ address: FEEDBACK_ADDRESS }, { locale }),
      buttons: [ok({}, { locale })],
    });
  }
}
