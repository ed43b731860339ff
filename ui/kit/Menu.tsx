import { ContextMenu as Context } from '@base-ui/react/context-menu';
import { Menu } from '@base-ui/react/menu';
import { Check } from 'lucide-react';
import type { ReactElement, ReactNode } from 'react';
import { text } from '#messages/text';
import { classes } from './classes.ts';
import styles from './popup.module.css';

const menu = text('Menu', '메뉴');

type Placement = Pick<Menu.Positioner.Props, 'side' | 'align' | 'sideOffset' | 'alignOffset'>;

interface ContentProps extends Placement, Pick<Menu.Popup.Props, 'finalFocus'> {
  className?: string;
  children: ReactNode;
}

/** An open menu lies outside the page's own landmarks. */
const landmark = () => ({ role: 'region', 'aria-label': menu() });

function DropdownMenuContent({ className, finalFocus, children, ...placement }: ContentProps) {
  return (
    <Menu.Portal {...landmark()}>
      <Menu.Positioner className={styles.positioner} {...placement}>
        <Menu.Popup
          data-slot="dropdown-menu-content"
          className={classes(styles.floating, styles.menu, className)}
          finalFocus={finalFocus}
        >
          {children}
        </Menu.Popup>
      </Menu.Positioner>
    </Menu.Portal>
  );
}

interface MenuProps extends ContentProps {
  /** The button that opens a dropdown menu, or the element that has a context menu. */
  trigger: ReactElement;
  disabled?: boolean;
  onOpenChange?: (open: boolean) => void;
}

export function DropdownMenu({ trigger, disabled, onOpenChange, ...content }: MenuProps) {
  return (
    <Menu.Root disabled={disabled} onOpenChange={(open) => onOpenChange?.(open)}>
      <Menu.Trigger render={trigger} />
      <DropdownMenuContent align="start" sideOffset={4} {...content} />
    </Menu.Root>
  );
}

/** Takes the same rows as a dropdown menu. */
export function ContextMenu({ trigger, disabled, onOpenChange, ...content }: MenuProps) {
  return (
    <Context.Root disabled={disabled} onOpenChange={(open) => onOpenChange?.(open)}>
      <Context.Trigger render={trigger} />
      <DropdownMenuContent {...content} />
    </Context.Root>
  );
}

interface ItemProps {
  onSelect: () => void;
  disabled?: boolean;
  inset?: boolean;
  variant?: 'default' | 'destructive';
  /** Makes the row one of several alternatives, with a check on the current one. */
  checked?: boolean;
  keepOpen?: boolean;
  children: ReactNode;
}

export function DropdownMenuItem(props: ItemProps) {
  const { onSelect, disabled, inset, variant = 'default', checked, keepOpen, children } = props;
  return (
    <Menu.Item
      data-slot="dropdown-menu-item"
      data-inset={inset || undefined}
      data-variant={variant}
      role={checked === undefined ? 'menuitem' : 'menuitemradio'}
      aria-checked={checked}
      className={styles.menuItem}
      disabled={disabled}
      closeOnClick={!keepOpen}
      onClick={() => onSelect()}
    >
      {children}
      {checked && <Check />}
    </Menu.Item>
  );
}

export function DropdownMenuLabel({ inset, children }: { inset?: boolean; children: ReactNode }) {
  return (
    <div data-slot="dropdown-menu-label" data-inset={inset || undefined} className={styles.menuLabel}>
      {children}
    </div>
  );
}

export function DropdownMenuSeparator() {
  return <Menu.Separator className={styles.menuSeparator} />;
}
