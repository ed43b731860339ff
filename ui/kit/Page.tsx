import { ChevronRight } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { classes } from './classes.ts';
import styles from './Page.module.css';

/** The margins and width of a screen's content; `narrow` is for settings. */
export function Page({ narrow, className, ...props }: ComponentProps<'div'> & { narrow?: boolean }) {
  return <div className={classes(styles.page, className)} data-narrow={narrow || undefined} {...props} />;
}

interface PageHeaderProps {
  /** An `h1`, and at most one line under it. */
  children: ReactNode;
  /** Links with a `CrumbSeparator` between them. */
  breadcrumb?: ReactNode;
  actions?: ReactNode;
  /** The page's views, as `Tabs`. */
  navigation?: ReactNode;
  className?: string;
}

export function PageHeader({ children, breadcrumb, actions, navigation, className }: PageHeaderProps) {
  return (
    <header data-mivex-page-header className={classes(styles.header, className)}>
      {breadcrumb && (
        <div data-page-breadcrumb className={styles.crumbs}>
          {breadcrumb}
        </div>
      )}
      <div data-page-heading-row className={styles.headingRow}>
        <div data-page-heading className={styles.heading}>
          {children}
        </div>
        {actions && (
          <div data-page-actions className={styles.actions}>
            {actions}
          </div>
        )}
      </div>
      {navigation && <div className={styles.views}>{navigation}</div>}
    </header>
  );
}

export function CrumbSeparator() {
  return <ChevronRight size={12} />;
}

export function HeaderBar({ className, ...props }: ComponentProps<'div'>) {
  return <div className={classes(styles.headerBar, className)} {...props} />;
}

export function SectionTitle({ action, children }: { action?: ReactNode; children: ReactNode }) {
  return (
    <div className={styles.sectionTitle}>
      <h2>{children}</h2>
      {action}
    </div>
  );
}

interface SettingsSectionProps extends ComponentProps<'section'> {
  title: string;
  /** The id of the heading, which labels the section. */
  id?: string;
  /** One control, which stays on the title's line. */
  single?: boolean;
}

export function SettingsSection(settings: SettingsSectionProps) {
  const ownId = useId();
  const { title, id = ownId, single, className, children, ...props } = settings;
  return (
    <section
      aria-labelledby={id}
      className={classes(styles.settings, className)}
      data-single={single || undefined}
      {...props}
    >
      <h2 id={id}>{title}</h2>
      <div>{children}</div>
    </section>
  );
}

interface ListRowProps {
  name: ReactNode;
  detail?: ReactNode;
  start?: ReactNode;
  end?: ReactNode;
  className?: string;
}

export function ListRow({ name, detail, start, end, className }: ListRowProps) {
  return (
    <div className={classes(styles.row, className)}>
      {start}
      <span className={styles.rowText}>
        <strong>{name}</strong>
        {detail && <small>{detail}</small>}
      </span>
      {end}
    </div>
  );
}

/** The first child of a `details` element. */
export function DisclosureSummary({ className, children, ...props }: ComponentProps<'summary'>) {
  return (
    <summary data-mivex-disclosure-summary className={classes(styles.summary, className)} {...props}>
      <ChevronRight size={14} />
      <span data-mivex-disclosure-label>{children}</span>
    </summary>
  );
}
