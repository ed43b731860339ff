/** The folders that every course gets, in the order in which they are shown. Alike in both languages. */
export const CATEGORY_FOLDER_NAMES = {
  lecture: 'Lectures',
  assignment: 'Assignments',
  exam: 'Exams',
  other: 'Other',
};
