import styles from './BrandMark.module.css';
import { classes } from './classes.ts';

interface BrandMarkProps {
  size?: number;
  /** For use on the brand's blue. */
  dark?: boolean;
  className?: string;
}

export function BrandMark({ size = 30, dark, className }: BrandMarkProps) {
  const height = (size * 72) / 44;
  const box = {
    className: classes('mivex-brand-mark', styles.mark, className),
    style: { height, width: (height * 172) / 72 },
  };
  if (dark) return <img src="/brand/mivex-lockup-reversed.svg" alt="Mivex" draggable={false} {...box} />;
  return (
    <span role="img" aria-label="Mivex" {...box}>
      <img src="/brand/mivex-lockup.svg" alt="" draggable={false} className={styles.onLight} />
      <img src="/brand/mivex-lockup-dark.svg" alt="" draggable={false} className={styles.onDark} />
    </span>
  );
}

export function BrandSlot() {
  return (
    <div className={styles.slot}>
      <BrandMark size={26} />
    </div>
  );
}
