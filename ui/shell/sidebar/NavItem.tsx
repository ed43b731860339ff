import { createLink } from '@tanstack/react-router';
import type { ComponentProps, ReactNode } from 'react';
import { Anchor } from '../../kit/Link.tsx';
import styles from './Sidebar.module.css';

interface NavItemProps extends ComponentProps<'a'> {
  icon: ReactNode;
  current: boolean;
  /** The shortcut that leads there. */
  keys?: string;
  /** Stands at the right. */
  status?: ReactNode;
}

export const NavItem = createLink(({ icon, current, keys, status, children, ...link }: NavItemProps) => (
  <Anchor {...link} data-bui-nav-item className={styles.item} aria-current={current ? 'page' : undefined}>
    <span data-bui-nav-icon aria-hidden className={styles.icon}>
      {icon}
    </span>
    <span data-bui-nav-label className={styles.name}>
      {children}
    </span>
    {keys && <kbd>{keys}</kbd>}
    {status}
  </Anchor>
));
