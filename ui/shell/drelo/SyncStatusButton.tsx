import { useNavigate } from '@tanstack/react-router';
import { Check, RefreshCw, Unplug } from 'lucide-react';
import type { ReactNode } from 'react';
import { text } from '#messages/text';
import { changeDrelo, useDreloStatus } from '../../data/drelo.ts';
import { useOperation } from '../../data/operation.ts';
import { Button } from '../../kit/Button.tsx';
import { Spinner } from '../../kit/Waiting.tsx';
import { describeSyncStatus } from './sync-status.ts';

const retrySync = text('Retry sync', '동기화 재시도');

const icons: Record<string, ReactNode> = {
  synced: <Check />,
  disconnected: <Unplug />,
  syncing: <Spinner />,
  dates: <Spinner />,
};

export function SyncStatusButton() {
  const { state, error: loadError } = useDreloStatus();
  const { error: syncError, run } = useOperation();
  const navigate = useNavigate();
  const { kind, label, detail } = describeSyncStatus(state);
  const error = syncError || loadError;

  function act() {
    if (kind === 'disconnected' || kind === 'empty') navigate({ to: '/settings' });
    else run(() => changeDrelo({ action: 'sync', force: true }));
  }

  return (
    <Button
      variant="ghost"
      size="xs"
      fold
      data-sync-status={kind}
      aria-label={`${label}. ${detail}`}
      title={error || detail}
      aria-disabled={kind === 'syncing'} // keeps the focus, which a pass in the background would take
      onClick={act}
    >
      {icons[kind] ?? <RefreshCw />}
      <span aria-live="polite">{error ? retrySync() : label}</span>
    </Button>
  );
}
