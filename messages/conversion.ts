import { text } from './text.ts';

/** `detail` is the name of the program that converts. */
export const conversion_failed = text(
  '{detail} could not convert this file to PDF. Check the original and try again.',
  '{detail}에서 PDF로 변환하지 못했어요. 원본 파일을 열어 확인해 주세요.',
);
/** Stands in the PDF in place of something that can't be drawn. */
export const conversion_not_shown = text(
  'Not shown here: see the original file.',
  '표시하지 못했어요. 원본 파일을 확인하세요.',
);
export const conversion_needs_program = text(
  'Install {detail} on this computer and try again.',
  '{detail} 설치 후 다시 시도해 주세요.',
);
