import type { Lecture, Page } from './lectures.ts';

interface Asked {
  text: string;
  language: 'en' | 'ko';
}

const words = {
  en: { title: '# Summary', callOut: '> Your note:', marked: 'You marked this page.' },
  ko: { title: '# 요약', callOut: '> 내 메모:', marked: '이 페이지에 표시했어요.' },
};

const link = (page: number, title = '') => `[slide ${page}](slide:${page}${title && ` "${title}"`})`;

/** Notes with a section for each page or topic, whose claims name the excerpt of the page that they rest on. */
export function writeNotes(lecture: Lecture, { text, language }: Asked): string {
  // A lecture's first page sums it up, and so do the notes, before they come to that page.
  const pages = lecture.pages.map((page, index) => (index ? page : { ...page, summary: '' }));
  const { title, callOut, marked } = words[language];
  function studentsNote(page: number) {
    const typed = new RegExp(`^- \\[slide ${page}\\]\\(slide:${page}\\): (.*)$`, 'm').exec(text)?.[1];
    return (typed || text.includes(`Annotated slide ${page} `)) && `${callOut} ${typed ?? marked}`;
  }
  const pageSection = ({ page, title, summary, keyPoints, formula, code }: Page) => [
    `### ${title} ${link(page)}`,
    summary && `${summary} ${link(page, 'text:1')}`,
    keyPoints.map((point) => `- ${point}`).join('\n'),
    formula && `$$${formula}$$`,
    code && `\`\`\`text\n${code}\n\`\`\``,
    studentsNote(page),
  ];
  const topicSection = (group: Page[]) => [
    `### ${group[0]?.topic} ${group.map(({ page }) => link(page)).join(' ')}`,
    group
      .map(({ page, summary, keyPoints }) => `- ${summary || keyPoints.join(', ')} ${link(page, 'text:1')}`)
      .join('\n'),
    ...group.map(({ page }) => studentsNote(page)),
  ];
  const sections = text.includes('GROUPED BY TOPIC')
    ? byTopic(pages).map(topicSection)
    : pages.map(pageSection);
  return [title, lecture.pages[0]?.summary, ...sections.flat()].filter(Boolean).join('\n\n');
}

/** Of a lecture outside the semester it knows only the excerpts that it is shown. */
export function quotePages({ text, language }: Asked): string {
  const inventory: { page: number; excerpts: Record<string, string> }[] = JSON.parse(
    /^PAGE INVENTORY JSON\n(.*)/m.exec(text)?.[1] ?? '[]',
  );
  const sections = inventory.map(
    ({ page, excerpts }) =>
      `### ${excerpts[1] ?? page} ${link(page)}\n\n${excerpts[2] ?? '…'} ${link(page, 'text:2')}`,
  );
  return [words[language].title, ...sections].join('\n\n');
}

function byTopic(pages: Page[]): Page[][] {
  const starts = pages.flatMap(({ topic }, index) => (topic === pages[index - 1]?.topic ? [] : index));
  return starts.map((start, index) => pages.slice(start, starts[index + 1]));
}

/** Keeps each section of the notes, but for what it says of the student's marks. */
export function updateSections({ text, language }: Asked) {
  const { callOut, marked } = words[language];
  const sections = text.matchAll(
    /^PAGE (\d+)\n+CURRENT SECTION:\n+(.*?)\n+EXTRACTED PDF TEXT:.*?EXACT TYPED NOTES:\n+(.*?)\n+UPDATED PAGE/gms,
  );
  return Array.from(sections, ([, page, section = '', typed = '']) => ({
    page: Number(page),
    markdown: `${section.startsWith('#') ? section.split(`\n\n${callOut}`)[0] : `### ${marked} [slide ${page}](slide:${page})`}\n\n${callOut} ${typed === '(none)' ? marked : typed.replaceAll('\n', '\n> ')}`,
  }));
}
