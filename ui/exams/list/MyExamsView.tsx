import { ListChecks } from 'lucide-react';
import { useRef } from 'react';
import type { MockExamListItem } from '#contracts/mock-exams';
import * as m from '#messages';
import { ButtonLink } from '../../kit/Button.tsx';
import { questionAndConsequence, useConfirmation } from '../../kit/confirmation.tsx';
import { EmptyState, LoadFailure } from '../../kit/Notice.tsx';
import { Page, PageHeader } from '../../kit/Page.tsx';
import { Skeleton, Waiting } from '../../kit/Waiting.tsx';
import { useExamList } from './exam-list.ts';
import styles from './list.module.css';
import { MockExamCard } from './MockExamCard.tsx';

function MockExamListSkeleton() {
  return (
    <Waiting label={m.my_exams_loading()}>
      {[1, 2, 3].map((row) => (
        <div key={row} className={styles.shape}>
          <Skeleton />
          <Skeleton />
        </div>
      ))}
    </Waiting>
  );
}

function NoExams() {
  const browse = (
    <ButtonLink to="/library" variant="outline">
      {m.my_exams_browse_lectures()}
    </ButtonLink>
  );
  return (
    <EmptyState icon={<ListChecks />} action={browse}>
      <strong className={styles.emptyTitle}>{m.my_exams_empty_title()}</strong>
      {m.my_exams_empty_body()}
    </EmptyState>
  );
}

export function MyExamsView() {
  const { list, exams, error } = useExamList();
  const { ask, dialog } = useConfirmation();
  const heading = useRef<HTMLHeadingElement>(null);

  const askToDelete = ({ id, title }: MockExamListItem) =>
    ask({
      ...questionAndConsequence(m.my_exams_delete_confirm({ title })),
      confirmLabel: m.library_delete_selected(),
      destructive: true,
      run: () => list.delete(id),
      focusAfter: heading,
    });

  function content() {
    if (error)
      return (
        <LoadFailure label={m.my_exams_retry()} onRetry={list.load}>
          {error}
        </LoadFailure>
      );
    if (!exams) return <MockExamListSkeleton />;
    if (!exams.length) return <NoExams />;
    return (
      <ul className={styles.exams}>
        {exams.map((exam) => (
          <MockExamCard key={exam.id} exam={exam} onDelete={() => askToDelete(exam)} />
        ))}
      </ul>
    );
  }

  return (
    <Page data-feature-page role="region" aria-labelledby="my-exams-title">
      <PageHeader>
        <h1 ref={heading} id="my-exams-title" tabIndex={-1} className={styles.heading}>
          {m.my_exams_title()}
        </h1>
      </PageHeader>
      {content()}
      {dialog}
    </Page>
  );
}
