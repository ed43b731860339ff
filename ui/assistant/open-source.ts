import type { useNavigate } from '@tanstack/react-router';
import type { AssistantCitation } from '#contracts/assistant';
import { text } from '#messages/text';
import { changeDrelo } from '../data/drelo.ts';
import { requestPageJump } from '../data/page-jump.ts';

const linkGone = text(
  'This announcement link is no longer available.',
  '이 공지 링크는 더 이상 사용할 수 없어요.',
);
const olderSource = text(
  'This older answer used an Drelo source. Send a new question to use local files.',
  '이전 대화의 Drelo 출처예요. 새 질문을 보내면 로컬 파일을 사용해요.',
);

/** The document that lies open beside the conversation. */
export interface OpenDocument {
  id: string;
  jumpToPage(page: number): void;
}

/** The record that an app link names. Only its two ids are used: the link itself is never followed. */
function linkedRecord(url = '') {
  const link = URL.parse(url, 'mivex://app');
  if (link?.protocol !== 'mivex:' || link.host !== 'app' || link.pathname !== '/courses') return undefined;
  const source = link.searchParams.get('source');
  return source ? { course: link.searchParams.get('course') ?? undefined, source } : undefined;
}

export async function openCitationSource(
  { sourceId, url, page }: AssistantCitation,
  navigate: ReturnType<typeof useNavigate>,
  beside?: OpenDocument,
): Promise<void> {
  const [, kind, id = ''] = /^(document|local|announcement):(.*)$/s.exec(sourceId) ?? [];
  if (kind === 'document') {
    if (page && beside?.id === id) return beside.jumpToPage(page);
    if (page) requestPageJump(id, page);
    return navigate({ to: '/study/$documentId', params: { documentId: id } });
  }
  if (kind === 'local') {
    await changeDrelo({ action: 'open', sourceId: id });
    return;
  }
  const record = linkedRecord(url);
  if (kind === 'announcement' && record?.source !== id) throw new Error(linkGone());
  if (!record) throw new Error(olderSource());
  return navigate({ to: '/courses', search: { ...record, tab: 'announcements' } });
}
