import { text } from '#messages/text';

/** Why a summary that a model has written can't be kept. The earlier one stays. */
export const studyFailures = {
  summaryTooLong: text(
    'This summary is too long. Try a shorter lecture.',
    '요약이 너무 길어요. 더 짧은 강의 자료로 시도해 주세요.',
  ),
  summaryIncomplete: text(
    'The summary is incomplete. Try again.',
    '요약이 중간에 끊겼어요. 다시 시도해 주세요.',
  ),
  summaryWithoutSources: text(
    'The summary is missing valid source evidence. Try again.',
    '요약에 잘못된 출처가 있어요. 다시 시도해 주세요.',
  ),
  summaryOutOfOrder: text(
    'The pages of the summary are out of order. Try again.',
    '요약의 페이지 순서가 맞지 않아요. 다시 시도해 주세요.',
  ),
  summaryNotChecked: text(
    'The summary took too long to check. Try again.',
    '요약을 확인하는 데 너무 오래 걸렸어요. 다시 시도해 주세요.',
  ),
};
