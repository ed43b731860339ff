import { SquareChartGantt } from 'lucide-react';
import * as m from '#messages';
import { text } from '#messages/text';
import { EmptyState } from '../kit/Notice.tsx';
import { Page, PageHeader } from '../kit/Page.tsx';

const unavailable = text('The weekly timetable isn’t available yet.', '주간 시간표는 아직 사용할 수 없어요.');

export function TimetablePage() {
  return (
    <Page data-feature-page>
      <PageHeader>
        <h1>{m.timetable_title()}</h1>
      </PageHeader>
      <EmptyState icon={<SquareChartGantt />}>{unavailable()}</EmptyState>
    </Page>
  );
}
