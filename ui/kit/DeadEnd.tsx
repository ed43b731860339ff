import type { ReactNode } from 'react';
import { ButtonLink } from './Button.tsx';
import { EmptyState, ScreenReaderTitle } from './Notice.tsx';
import { Page } from './Page.tsx';

interface DeadEndProps {
  title?: string;
  icon: ReactNode;
  to: '/courses' | '/library';
  /** On the button that leads there. */
  label: string;
  children: ReactNode;
}

/** A screen that has nothing to show but a way on. */
export function DeadEnd({ title = 'Mivex', icon, to, label, children }: DeadEndProps) {
  const wayOn = (
    <ButtonLink to={to} variant="outline">
      {label}
    </ButtonLink>
  );
  return (
    <Page>
      <ScreenReaderTitle>{title}</ScreenReaderTitle>
      <EmptyState icon={icon} action={wayOn}>
        {children}
      </EmptyState>
    </Page>
  );
}
