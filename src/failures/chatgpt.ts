import { text } from '#messages/text';

/** What may go wrong with signing in to ChatGPT, its accounts and their models. */
export const chatgptFailures = {
  signInRunning: text(
    'Finish or cancel the current ChatGPT sign-in first.',
    '진행 중인 ChatGPT 로그인을 먼저 마치거나 취소해 주세요.',
  ),
  signInCancelled: text('Sign-in cancelled.', '로그인을 취소했어요.'),
  signInTimedOut: text('Sign-in timed out. Please try again.', '로그인 시간이 지났어요. 다시 시도해 주세요.'),
  signInWithoutBrowser: text('Could not open your browser.', '브라우저를 열지 못했어요.'),
  signInNotStarted: text(
    'Could not start ChatGPT sign-in on this computer.',
    '이 컴퓨터에서 ChatGPT 로그인을 시작하지 못했어요.',
  ),
  signInDeclined: text(
    'ChatGPT sign-in was declined. You can keep studying offline.',
    'ChatGPT 로그인이 거절되었어요. 오프라인으로 계속 공부할 수 있어요.',
  ),
  signInUnfinished: text(
    'ChatGPT did not complete sign-in. Please try again.',
    'ChatGPT 로그인을 완료하지 못했어요. 다시 시도해 주세요.',
  ),
  signInMixedUp: text(
    'ChatGPT returned a different account registration. Please try again.',
    'ChatGPT에서 다른 계정의 등록 정보를 보냈어요. 다시 시도해 주세요.',
  ),
  clockWrong: text(
    'The clock of this computer is wrong. Set the date and time, then sign in again.',
    '컴퓨터의 시계가 맞지 않아요. 날짜와 시간을 맞춘 뒤 다시 로그인해 주세요.',
  ),
  signInUnverified: text(
    'ChatGPT did not provide a verified identity.',
    'ChatGPT에서 계정을 확인해 주지 않았어요.',
  ),
  connectionRefused: text(
    'ChatGPT could not complete this connection. Please reconnect your account.',
    'ChatGPT 연결을 완료하지 못했어요. 계정을 다시 연결해 주세요.',
  ),
  connectionChanged: text(
    'Your ChatGPT connection changed. Please try again.',
    'ChatGPT 연결이 변경되었어요. 다시 시도해 주세요.',
  ),
  connectionNotRenewed: text(
    'ChatGPT is not ready to renew yet. Please try again shortly.',
    '아직 ChatGPT 연결을 갱신할 수 없어요. 잠시 후 다시 시도해 주세요.',
  ),
  connectionLocked: text(
    'Mivex could not unlock your saved ChatGPT connection. Choose Connect ChatGPT in Settings to sign in again. Your files and study work are safe.',
    '저장된 ChatGPT 연결을 열지 못했어요. 설정에서 ChatGPT 연결을 선택해 다시 로그인해 주세요. 파일과 학습 내용은 그대로 있어요.',
  ),
  planNotShared: text(
    'Allow Mivex to use your ChatGPT plan during sign-in, then try again.',
    '로그인할 때 Mivex의 ChatGPT 요금제 사용을 허용한 뒤 다시 시도해 주세요.',
  ),
  accountNotSaved: text('Choose a saved ChatGPT account.', '저장된 ChatGPT 계정을 선택해 주세요.'),
  accountSignedOut: text(
    'Reconnect this ChatGPT account first.',
    '먼저 이 ChatGPT 계정을 다시 연결해 주세요.',
  ),
  accountIsOther: text(
    'This is a different ChatGPT account. Add it as a new account instead.',
    '다른 ChatGPT 계정이에요. 새 계정으로 추가해 주세요.',
  ),
  accountMismatch: text('Account identity mismatch.', '계정 정보가 일치하지 않아요.'),
  accountChanged: text(
    'Your ChatGPT account changed. Try again.',
    'ChatGPT 계정이 변경되었어요. 다시 시도해 주세요.',
  ),
  accountChangedMeanwhile: text(
    'Your ChatGPT account changed. Start generation again.',
    'ChatGPT 계정이 변경되었어요. 생성을 다시 시작해 주세요.',
  ),
  modelsNotListed: text(
    'ChatGPT did not return an available model list. Reconnect and try again.',
    'ChatGPT에서 사용할 수 있는 모델 목록을 보내지 않았어요. 다시 연결한 뒤 시도해 주세요.',
  ),
  modelsMissing: text(
    'No ChatGPT models are available for this account.',
    '이 계정에서 사용할 수 있는 ChatGPT 모델이 없어요.',
  ),
  modelNotChosen: text(
    'Choose a ChatGPT model before generation.',
    '생성하기 전에 ChatGPT 모델을 선택해 주세요.',
  ),
  modelNotListed: text(
    'Choose an available model for the current account.',
    '현재 계정에서 사용할 수 있는 모델을 선택해 주세요.',
  ),
};
