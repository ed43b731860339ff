import { nodesOf, parseMarkdown } from './markdown-tree.ts';

export const httpUrlPattern = /\bhttps?:\/\/[^\s<>"'`“”]+/gi;

const searched = ['text', 'inlineCode', 'code'];

/** Every link target and bare web address, in document order. A linked address is listed as both. */
export function markdownUrls(markdown: string): string[] {
  const urls: string[] = [];
  for (const node of nodesOf(parseMarkdown(markdown))) {
    if (node.url !== undefined) urls.push(node.url);
    if (searched.includes(node.type)) urls.push(...(node.value?.match(httpUrlPattern) ?? []));
  }
  return urls;
}
