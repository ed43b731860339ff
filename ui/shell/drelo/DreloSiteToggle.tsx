import { ArrowLeft, Globe } from 'lucide-react';
import { useRef, useState } from 'react';
import { DRELO_ORIGIN } from '#contracts/build-settings';
import * as common from '#messages/common';
import { text } from '#messages/text';
import { describeActionError } from '../../data/errors.ts';
import { useWindowEvent } from '../../data/events.ts';
import { Button } from '../../kit/Button.tsx';
import { ScreenReaderText } from '../../kit/Notice.tsx';
import { Spinner } from '../../kit/Waiting.tsx';

const openSite = text('Open {site}', '{site} 열기');
const openingSite = text('Opening {site}…', '{site} 여는 중…');
const back = text('Back to Mivex', 'Mivex로 돌아가기');
const retry = text('Retry opening', '다시 열기');

interface DreloSiteToggleProps {
  siteUrl?: string;
  /** Shows or hides the site. */
  onToggle(open: boolean): Promise<unknown>;
  /** Whether the site covers the page. */
  onVisibilityChange(isShown: boolean): void;
}

export function DreloSiteToggle({
  siteUrl = DRELO_ORIGIN,
  onToggle,
  onVisibilityChange,
}: DreloSiteToggleProps) {
  const [phase, setPhase] = useState<'closed' | 'opening' | 'open'>('closed');
  const [error, setError] = useState('');
  const loadedSite = useRef('');
  const clicks = useRef(0);

  async function toggle() {
    const click = ++clicks.current;
    const open = phase === 'closed';
    setError('');
    if (open) {
      setPhase(loadedSite.current === siteUrl ? 'open' : 'opening');
      onVisibilityChange(true);
    } else {
      setPhase('closed');
    }
    const failure = await onToggle(open).then(() => '', describeActionError);
    if (click !== clicks.current) return;
    if (open && !failure) {
      loadedSite.current = siteUrl;
      return setPhase('open');
    }
    setPhase('closed');
    setError(failure);
    onVisibilityChange(false);
  }

  useWindowEvent('desktop:site-closed', () => {
    loadedSite.current = '';
    setPhase('closed');
    onVisibilityChange(false);
  });

  const site = siteUrl === DRELO_ORIGIN ? 'Drelo' : 'Canvas';
  const opening = openingSite({ site });
  const { icon, label, words } = {
    opening: {
      icon: <Spinner />,
      label: `${opening} ${common.cancel()}`,
      words: `${opening} · ${common.cancel()}`,
    },
    open: { icon: <ArrowLeft />, label: back(), words: back() },
    closed: { icon: <Globe />, label: error ? retry() : openSite({ site }), words: error ? retry() : site },
  }[phase];

  return (
    <>
      <Button
        variant="ghost"
        size="xs"
        fold
        aria-label={label}
        aria-pressed={phase === 'open'}
        title={error || siteUrl}
        data-single-click
        onClick={toggle}
      >
        {icon}
        {words}
      </Button>
      <ScreenReaderText role="status">{phase === 'opening' && opening}</ScreenReaderText>
    </>
  );
}
