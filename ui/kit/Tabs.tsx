import { Tabs as Primitive } from '@base-ui/react/tabs';
import { createLink } from '@tanstack/react-router';
import type { ComponentProps, KeyboardEvent, ReactNode } from 'react';
import { classes } from './classes.ts';
import { moveFocus } from './keyboard.ts';
import { Anchor } from './Link.tsx';
import styles from './Tabs.module.css';

/** Any further attribute (`id`, `aria-controls`, `title`) goes to the option's button. */
interface Option<Value> extends Omit<ComponentProps<'button'>, 'value' | 'ref'> {
  value: Value;
  label: ReactNode;
}

interface OneOfProps<Value> {
  label: string;
  options: readonly Option<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  className?: string;
}

/** Switches between views, which the caller shows. The arrow keys move through them. */
export function Tabs<Value extends string>({
  label,
  options,
  value,
  onChange,
  className,
}: OneOfProps<Value>) {
  return (
    <Primitive.Root value={value} onValueChange={(next) => onChange(next)} className={className}>
      <Primitive.List aria-label={label} activateOnFocus className={styles.tabs}>
        {options.map(({ label, className, ...option }) => (
          <Primitive.Tab key={option.value} className={classes(styles.tab, className)} {...option}>
            {label}
          </Primitive.Tab>
        ))}
        <Primitive.Indicator className={styles.pill} />
      </Primitive.List>
    </Primitive.Root>
  );
}

/** Views that have addresses of their own, each a `TabLink`. */
export function LinkTabs({ label, children }: { label: string; children: ReactNode }) {
  return (
    <nav aria-label={label} className={styles.tabs}>
      {children}
    </nav>
  );
}

export const TabLink = createLink((props: ComponentProps<'a'>) => (
  <Anchor {...props} className={styles.tab} />
));

interface SegmentedControlProps<Value> extends Omit<OneOfProps<Value>, 'options'> {
  options: readonly { value: Value; label: ReactNode; accessibleLabel?: string; disabled?: boolean }[];
  disabled?: boolean;
}

/** One of a few short values. It is one stop of the Tab key; the arrows choose within it. */
export function SegmentedControl<Value extends string | number>(props: SegmentedControlProps<Value>) {
  const { label, options, value, onChange, disabled, className } = props;
  const chosen = options.findIndex((option) => option.value === value);
  const enabled = disabled ? [] : options.filter((option) => !option.disabled);
  const tabStop = enabled.find((option) => option.value === value) ?? enabled[0];

  function chooseByKey(event: KeyboardEvent<HTMLElement>) {
    const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')];
    moveFocus(event, buttons, { wrap: true, sideways: true });
    if (event.defaultPrevented) buttons.find((button) => button === document.activeElement)?.click();
  }

  return (
    <fieldset
      data-bui-segments
      aria-label={label}
      disabled={disabled}
      className={classes(styles.segments, className)}
      style={{ '--count': options.length, '--chosen': chosen }}
      onKeyDown={chooseByKey}
    >
      {chosen >= 0 && <span data-bui-segment-thumb aria-hidden className={styles.thumb} />}
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-label={option.accessibleLabel}
          title={option.accessibleLabel ?? (typeof option.label === 'string' ? option.label : undefined)}
          aria-pressed={option.value === value}
          disabled={option.disabled}
          tabIndex={option === tabStop ? 0 : -1}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </fieldset>
  );
}
