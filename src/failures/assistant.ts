import { text } from '#messages/text';

/** What may keep the assistant and the tutor from an answer. */
export const assistantFailures = {
  questionNeedsChatGpt: text(
    'Connect ChatGPT in Settings to ask a question.',
    '질문하려면 설정에서 ChatGPT를 연결해 주세요.',
  ),
  questionInvalid: text('Enter a valid question.', '질문을 다시 입력해 주세요.'),
  questionTooLong: text(
    'Shorten your question to 4,000 characters to send it.',
    '질문을 4,000자 이내로 줄인 뒤 보내 주세요.',
  ),
  documentHasTutor: text('Use File Tutor for this document.', '이 문서는 파일 튜터에게 질문해 주세요.'),
  answerUnfinished: text(
    'Could not finish the response. Your question is still here; try sending it again.',
    '답변을 완료하지 못했어요. 질문은 그대로 남아 있으니 다시 보내세요.',
  ),
  noFurtherLookup: text(
    'No further source lookup is available and the assistant did not complete an answer. Please make the question more specific.',
    '추가로 확인할 자료가 없고 답변을 완성하지 못했어요. 질문을 더 구체적으로 알려 주세요.',
  ),
  answerRunning: text(
    'An answer is still being prepared for this conversation.',
    '이 대화의 답변을 아직 준비하고 있어요.',
  ),
  courseNotSynced: text('Choose a synced course.', '동기화된 수업을 선택해 주세요.'),
  courseWithoutText: text(
    'No readable course sources are available yet. Wait for sync, or open a scanned lecture in its study workspace.',
    '아직 읽을 수 있는 수업 자료가 없어요. 동기화를 기다리거나, 스캔한 강의 자료를 학습 화면에서 열어 주세요.',
  ),
  openFileGone: text('The open file is unavailable.', '열려 있는 파일을 사용할 수 없어요.'),
  localFileGone: text(
    'This file is no longer in your local library.',
    '이 파일은 더 이상 라이브러리에 없어요.',
  ),
  pageOutside: text('That page is outside the open PDF.', '열려 있는 PDF에 없는 페이지예요.'),
  pageNotDrawn: text('The selected page could not be rendered.', '선택한 페이지를 표시하지 못했어요.'),
  openFileChanged: text(
    'The open file changed during the reply. Please try again.',
    '답변하는 동안 열려 있는 파일이 변경되었어요. 다시 시도해 주세요.',
  ),
  courseFileChanged: text(
    'A course file changed during the reply. Please try again.',
    '답변하는 동안 수업 파일이 변경되었어요. 다시 시도해 주세요.',
  ),
  sourceChanged: text(
    'A source changed during the reply. Please try again.',
    '답변하는 동안 자료가 변경되었어요. 다시 시도해 주세요.',
  ),
  recordsChanged: text(
    'Saved course records changed during the reply. Please try again.',
    '답변하는 동안 저장된 수업 정보가 변경되었어요. 다시 시도해 주세요.',
  ),
  fileChangedWhileRead: text(
    'File changed while indexing. Try again.',
    '파일을 읽는 동안 내용이 변경되었어요. 다시 시도해 주세요.',
  ),
};
