import { Dialog } from '@base-ui/react/dialog';
import { X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { IconButton } from './Button.tsx';
import popup from './popup.module.css';
import styles from './Sheet.module.css';

export interface SheetProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: string;
  description: string;
  closeLabel: string;
  children: ReactNode;
}

/** A dialog along the right edge of the nearest positioned ancestor, and over that alone. */
export function Sheet({ open, onOpenChange, title, description, closeLabel, children }: SheetProps) {
  const [place, setPlace] = useState<HTMLElement | null>(null);
  return (
    <Dialog.Root open={open} onOpenChange={(next) => onOpenChange(next)}>
      <div ref={setPlace} />
      <Dialog.Portal container={place}>
        <Dialog.Backdrop data-mivex-overlay className={styles.veil} />
        <Dialog.Popup data-mivex-inspector="sheet" className={styles.sheet}>
          <header className={styles.header}>
            <Dialog.Title className={popup.dialogTitle}>{title}</Dialog.Title>
            <Dialog.Description className={popup.dialogText}>{description}</Dialog.Description>
          </header>
          {children}
          <IconButton
            size="icon-sm"
            label={closeLabel}
            className={popup.dialogClose}
            onClick={() => onOpenChange(false)}
          >
            <X />
          </IconButton>
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
