import { Tabs as Primitive } from '@base-ui/react/tabs';
import type { ComponentProps, ReactNode } from 'react';
import { classes } from './classes.ts';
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

/** One of a few short values. */
export function Segments<Value extends string | number>(props: OneOfProps<Value>) {
  return (
    <fieldset aria-label={props.label} className={classes(styles.segments, props.className)}>
      {props.options.map(({ value, label, ...option }) => (
        <button
          key={value}
          type="button"
          aria-pressed={value === props.value}
          onClick={() => props.onChange(value)}
          {...option}
        >
          {label}
        </button>
      ))}
    </fieldset>
  );
}
