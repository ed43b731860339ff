import type { ReactNode } from 'react';
import { ButtonLink } from './Button.tsx';
import { EmptyState, ScreenReaderTitle } from './Notice.tsx';
import { Page } from './Page.tsx';

interface DeadEndProps {
  title?: string;
  icon: ReactNode;
  to: '/courses' | '/library';
  /** The text of the button that leads there. */
  label: string;
  children: ReactNode;
}

/** A screen with nothing to show but a button that leads elsewhere. */
export function DeadEnd({ title = 'Mivex', icon, to, label, children }: DeadEndProps) {
  const button = (
    <ButtonLink to={to} variant="outline">
      {label}
    </ButtonLink>
  );
  return (
    <Page>
      <ScreenReaderTitle>{title}</ScreenReaderTitle>
      <EmptyState icon={icon} action={button}>
        {children}
      </EmptyState>
    </Page>
  );
}
