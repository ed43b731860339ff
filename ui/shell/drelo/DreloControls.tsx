import { changeDrelo, useDreloStatus } from '../../data/drelo.ts';
import { DreloSiteToggle } from './DreloSiteToggle.tsx';
import { SyncStatusButton } from './SyncStatusButton.tsx';

const showSite = (open: boolean) => changeDrelo({ action: open ? 'open-site' : 'close-site' });

/** The toolbar's two ways to the LMS. */
export function DreloControls({ onSiteShown }: { onSiteShown(isShown: boolean): void }) {
  const { state } = useDreloStatus();
  return (
    <>
      <DreloSiteToggle siteUrl={state?.siteUrl} onToggle={showSite} onVisibilityChange={onSiteShown} />
      <SyncStatusButton />
    </>
  );
}
