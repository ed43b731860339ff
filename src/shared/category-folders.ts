import * as common from '#messages/common';
import { text } from '#messages/text';

/** The folders that every course gets, in the order in which they are shown. Stored alike in both languages. */
export const CATEGORY_FOLDER_NAMES = {
  lecture: 'Lectures',
  assignment: 'Assignments',
  exam: 'Exams',
  other: 'Other',
};

const shownNames = {
  lecture: text('Lectures', '강의 자료'),
  assignment: text('Assignments', '과제'),
  exam: text('Exams', '시험'),
  other: common.other,
};

const CATEGORIES = ['lecture', 'assignment', 'exam', 'other'] as const;

/** In the student's language. */
export const shownCategoryNames = () => CATEGORIES.map((category) => shownNames[category]());

/** A folder at the top of a course, as the student reads it. */
export function shownFolderName(stored: string): string {
  const category = CATEGORIES.find((each) => CATEGORY_FOLDER_NAMES[each] === stored);
  return category ? shownNames[category]() : stored;
}
