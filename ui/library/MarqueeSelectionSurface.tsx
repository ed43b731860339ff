import { type PointerEvent, type ReactNode, type Ref, useRef, useState } from 'react';
import styles from './LibraryScreen.module.css';

/** From the surface's top left corner, so that scrolling changes nothing. */
interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

interface Sweep {
  pointerId: number;
  start: { x: number; y: number };
  base: string[];
  tiles: (Box & { key: string })[];
}

interface MarqueeProps {
  ref: Ref<HTMLDivElement>;
  selected: ReadonlySet<string>;
  onChange: (selected: ReadonlySet<string>) => void;
  children: ReactNode;
}

const HAS_OWN_PRESS = 'a, button, input, summary, [draggable="true"], [data-library-selectable]';

const touch = (one: Box, other: Box) =>
  one.left <= other.right && other.left <= one.right && one.top <= other.bottom && other.top <= one.bottom;

function pointOf({ currentTarget, clientX, clientY }: PointerEvent) {
  const { x, y, width, height } = currentTarget.getBoundingClientRect();
  return { x: Math.min(Math.max(clientX - x, 0), width), y: Math.min(Math.max(clientY - y, 0), height) };
}

const tilesOf = (surface: Element) => surface.querySelectorAll<HTMLElement>('[data-library-selectable]');

function measureTiles(surface: Element): Sweep['tiles'] {
  const { x, y } = surface.getBoundingClientRect();
  return [...tilesOf(surface)].map((tile) => {
    const { left, top, right, bottom } = tile.getBoundingClientRect();
    const key = tile.dataset.librarySelectable ?? '';
    return { key, left: left - x, top: top - y, right: right - x, bottom: bottom - y };
  });
}

/** A drag that starts on empty space selects the tiles that it touches. */
export function MarqueeSelectionSurface({ ref, selected, onChange, children }: MarqueeProps) {
  const sweep = useRef<Sweep>(null);
  const [marquee, setMarquee] = useState<Box | null>(null);

  function begin(event: PointerEvent) {
    const { currentTarget: surface, target, pointerId } = event;
    if (event.button !== 0 || event.pointerType === 'touch' || sweep.current) return;
    // A menu's presses arrive here too, from wherever it floats.
    if (!(target instanceof Element) || !surface.contains(target) || target.closest(HAS_OWN_PRESS)) return;
    const tiles = measureTiles(surface);
    if (!tiles.length) return;
    const base = event.metaKey || event.ctrlKey || event.shiftKey ? [...selected] : [];
    sweep.current = { pointerId, start: pointOf(event), base, tiles };
    surface.setPointerCapture(pointerId);
    onChange(new Set(base));
  }

  function extend(event: PointerEvent) {
    if (sweep.current?.pointerId !== event.pointerId) return;
    // More cards come as the student scrolls on with the button down.
    const surface = event.currentTarget;
    if (tilesOf(surface).length !== sweep.current.tiles.length) sweep.current.tiles = measureTiles(surface);
    const { start, base, tiles } = sweep.current;
    const { x, y } = pointOf(event);
    const box = {
      left: Math.min(start.x, x),
      top: Math.min(start.y, y),
      right: Math.max(start.x, x),
      bottom: Math.max(start.y, y),
    };
    const keys = new Set([...base, ...tiles.filter((tile) => touch(tile, box)).map(({ key }) => key)]);
    setMarquee(box);
    if (keys.size !== selected.size || [...keys].some((key) => !selected.has(key))) onChange(keys);
  }

  function end({ pointerId }: PointerEvent) {
    if (sweep.current?.pointerId !== pointerId) return;
    sweep.current = null;
    setMarquee(null);
  }

  return (
    <div
      ref={ref}
      tabIndex={-1}
      data-library-selection-surface
      className={styles.surface}
      onPointerDown={begin}
      onPointerMove={extend}
      onPointerUp={end}
      onPointerCancel={end}
      onLostPointerCapture={end}
    >
      {children}
      {marquee && (
        <div
          data-library-marquee
          className={styles.marquee}
          style={{
            left: marquee.left,
            top: marquee.top,
            width: marquee.right - marquee.left,
            height: marquee.bottom - marquee.top,
          }}
        />
      )}
    </div>
  );
}
