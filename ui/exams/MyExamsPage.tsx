import { ListChecks } from 'lucide-react';
import * as m from '#messages';
import { text } from '#messages/text';
import { EmptyState } from '../kit/Notice.tsx';
import { Page, PageHeader } from '../kit/Page.tsx';
import { toast } from '../kit/toast.tsx';

const unavailable = text('Mock exams aren’t available yet.', '모의고사는 아직 사용할 수 없어요.');

export function MyExamsPage() {
  return (
    <Page data-feature-page role="region" aria-labelledby="my-exams-title">
      <PageHeader>
        <h1 id="my-exams-title">{m.my_exams_title()}</h1>
      </PageHeader>
      <EmptyState icon={<ListChecks />}>{unavailable()}</EmptyState>
    </Page>
  );
}

/** No exam can be made, so the address of one says the same as their list. */
export const MockExamScreen = MyExamsPage;

export function createMockExam(): void {
  toast.info(unavailable());
}
