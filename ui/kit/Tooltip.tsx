import { Tooltip as Primitive } from '@base-ui/react/tooltip';
import type { ReactElement } from 'react';
import styles from './popup.module.css';

export function Tooltip({ text, children }: { text: string; children: ReactElement }) {
  return (
    <Primitive.Root disableHoverablePopup>
      <Primitive.Trigger render={children} />
      <Primitive.Portal>
        <Primitive.Positioner side="bottom" sideOffset={6} className={styles.positioner}>
          <Primitive.Popup className={styles.tooltip}>{text}</Primitive.Popup>
        </Primitive.Positioner>
      </Primitive.Portal>
    </Primitive.Root>
  );
}
