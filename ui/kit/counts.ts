import * as m from '#messages';

export const documentCountText = (count: number) =>
  count === 1 ? m.library_doc_count_one() : m.library_doc_count_other({ count });

export const pageCountText = (count: number) =>
  count === 1 ? m.library_page_count_one() : m.library_page_count_other({ count });
