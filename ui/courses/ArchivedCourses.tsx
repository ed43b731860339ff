import { Archive } from 'lucide-react';
import { text } from '#messages/text';
import { ButtonLink } from '../kit/Button.tsx';
import { EmptyState } from '../kit/Notice.tsx';
import { Page, PageHeader } from '../kit/Page.tsx';

const archived = text('Archived courses', '보관된 수업');
const unavailable = text(
  'The list of archived courses isn’t available yet. To bring a course back, select it in Settings.',
  '보관된 수업 목록은 아직 볼 수 없어요. 수업을 다시 보려면 설정에서 선택해 주세요.',
);
const openSettings = text('Open Settings', '설정 열기');

export function ArchivedCourses() {
  return (
    <Page className="course-page">
      <PageHeader>
        <h1>{archived()}</h1>
      </PageHeader>
      <EmptyState
        icon={<Archive />}
        action={
          <ButtonLink to="/settings" variant="outline">
            {openSettings()}
          </ButtonLink>
        }
      >
        {unavailable()}
      </EmptyState>
    </Page>
  );
}
