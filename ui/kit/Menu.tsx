import { ContextMenu as Context } from '@base-ui/react/context-menu';
import { Menu } from '@base-ui/react/menu';
import { Check } from 'lucide-react';
import { type FocusEvent, type ReactElement, type ReactNode, useRef } from 'react';
import { text } from '#messages/text';
import { classes } from './classes.ts';
import styles from './popup.module.css';

const menu = text('Menu', '메뉴');

type Placement = Pick<Menu.Positioner.Props, 'side' | 'align' | 'sideOffset' | 'alignOffset'>;

interface ContentProps extends Placement {
  className?: string;
  children: ReactNode;
}

/** An open menu lies outside the page's own landmarks. */
const landmark = () => ({ role: 'region', 'aria-label': menu() });

/**
 * A menu gives the focus back only once it has faded out. By then, a dialog that its row opened may be closed again,
 * and nothing has the focus for a moment: it then belongs where the row put it, not on the menu's button.
 */
function useFocusReturn() {
  const popup = useRef<HTMLDivElement>(null);
  const next = useRef<HTMLElement>(null);
  function finalFocus() {
    const { activeElement, body } = document;
    if (activeElement !== body) return popup.current?.contains(activeElement) ?? false;
    return next.current?.isConnected ? next.current : true;
  }
  function onBlur({ relatedTarget }: FocusEvent) {
    next.current = relatedTarget instanceof HTMLElement ? relatedTarget : null;
  }
  return { ref: popup, onBlur, finalFocus };
}

function DropdownMenuContent({ className, children, ...placement }: ContentProps) {
  const focusReturn = useFocusReturn();
  return (
    <Menu.Portal {...landmark()}>
      <Menu.Positioner className={styles.positioner} {...placement}>
        <Menu.Popup
          data-slot="dropdown-menu-content"
          className={classes(styles.floating, styles.menu, className)}
          {...focusReturn}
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
