import { text } from '#messages/text';
import { onHostSilence } from '../data/pending-saves.ts';
import { toast } from '../kit/toast.tsx';

const TOAST = 'host-silence';

const warnings = {
  unreachable: {
    title: text('Mivex isn’t answering', 'Mivex가 응답하지 않아요'),
    reason: text(
      'Nothing is being saved. If the program has ended, start it again and open its new address.',
      '지금은 아무것도 저장되지 않아요. 프로그램이 종료되었다면 다시 실행한 뒤 새 주소를 열어 주세요.',
    ),
  },
  elsewhere: {
    title: text('Mivex is open in another tab', 'Mivex가 다른 탭에서 열려 있어요'),
    reason: text(
      'Nothing is saved in this one. Go on in the other, or reload this one to use it instead.',
      '이 탭에서는 아무것도 저장되지 않아요. 다른 탭에서 계속하거나, 이 탭을 쓰려면 새로고침해 주세요.',
    ),
  },
};

/** A browser's tab outlives a killed host, and the student would write on under "Saving…". */
export function warnOfSilentHost(): void {
  onHostSilence((silence) => {
    if (!silence) return toast.dismiss(TOAST);
    const { title, reason } = warnings[silence];
    toast.lastingError(title(), { id: TOAST, reason: reason() });
  });
}
