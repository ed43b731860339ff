import type { ReactNode } from 'react';
import { SectionTitle } from '../kit/Page.tsx';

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
