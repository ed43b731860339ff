import type { ReactNode } from 'react';
import { text } from '#messages/text';
import { ButtonLink } from '../kit/Button.tsx';
import { SectionTitle } from '../kit/Page.tsx';
import { type CourseTab, courseView } from './links.ts';

const viewAll = text('View all', '모두 보기');

interface SectionProps {
  title: string;
  action?: ReactNode;
  children: ReactNode;
}

export function Section({ title, action, children }: SectionProps) {
  return (
    <section aria-label={title}>
      <SectionTitle action={action}>{title}</SectionTitle>
      {children}
    </section>
  );
}

export function ViewAll({ courseId, tab }: { courseId?: string; tab: CourseTab }) {
  return (
    <ButtonLink {...courseView(courseId, tab)} variant="ghost" size="xs">
      {viewAll()}
    </ButtonLink>
  );
}
