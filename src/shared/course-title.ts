/** "2025-1 Operating Systems (001)" without its term and section. */
export const shortCourseTitle = (title: string) =>
  title
    .replace(/^20\d\d-[1-4]\s+/, '')
    .replace(/\(\d{1,3}\)\s*$/, '')
    .trim();
