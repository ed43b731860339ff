import { text } from '#messages/text';
import { onHostSilence } from '../data/pending-saves.ts';
import { toast } from '../kit/toast.tsx';

const TOAST = 'host-silence';

const notAnswering = text('Mivex isn’t answering', 'Mivex가 응답하지 않아요');
const notSaved = text(
  'Nothing is being saved. If the program has ended, start it again and open its new address.',
  '지금은 아무것도 저장되지 않아요. 프로그램이 종료되었다면 다시 실행한 뒤 새 주소를 열어 주세요.',
);

/** A browser's tab outlives a killed host, and the student would write on under "Saving…". */
export function warnOfSilentHost(): void {
  onHostSilence((isSilent) => {
    if (isSilent) toast.lastingError(notAnswering(), { id: TOAST, reason: notSaved() });
    else toast.dismiss(TOAST);
  });
}
