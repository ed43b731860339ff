import { Ellipsis, Link2 } from 'lucide-react';
import type { RefObject } from 'react';
import * as m from '#messages';
import { Button, IconButton } from '../../kit/Button.tsx';
import { DropdownMenu, DropdownMenuItem } from '../../kit/Menu.tsx';
import { Tooltip } from '../../kit/Tooltip.tsx';
import { SaveAsPdfButton, SettingsSummaryChip, StudyArtifactHeader } from '../../material/index.ts';
import type { SummaryPanelProps } from '../tools/inputs.ts';
import { isBusy, type NotesState } from './document-notes.ts';
import styles from './notes.module.css';
import { describeSettings } from './settings.ts';

function LockToggle(panel: SummaryPanelProps) {
  const { scrollLocked, scrollLockAvailable, onScrollLockedChange, compactSettings } = panel;
  const name = scrollLocked ? m.study_notes_scroll_unlock() : m.study_notes_scroll_lock();
  return (
    <Tooltip text={scrollLockAvailable ? name : m.study_notes_scroll_unavailable()}>
      <Button
        variant="ghost"
        size={compactSettings ? 'icon-sm' : 'xs'}
        className={styles.lock}
        aria-label={name}
        aria-pressed={scrollLocked}
        aria-disabled={!scrollLockAvailable}
        onClick={() => scrollLockAvailable && onScrollLockedChange(!scrollLocked)}
      >
        <Link2 />
        {!compactSettings &&
          (scrollLocked ? m.study_notes_scroll_locked() : m.study_notes_scroll_lock_short())}
      </Button>
    </Tooltip>
  );
}

function SummaryActionsMenu({ disabled, onRegenerate }: { disabled: boolean; onRegenerate(): void }) {
  const trigger = (
    <IconButton size="icon-sm" label={m.study_summary_more_actions()}>
      <Ellipsis />
    </IconButton>
  );
  return (
    <DropdownMenu trigger={trigger} align="end">
      <DropdownMenuItem disabled={disabled} onSelect={onRegenerate}>
        {m.study_regenerate()}
      </DropdownMenuItem>
    </DropdownMenu>
  );
}

interface SummaryHeaderProps {
  panel: SummaryPanelProps;
  state: NotesState;
  notesRef: RefObject<HTMLElement | null>;
  settingsOpen: boolean;
  onOpenSettings(): void;
}

export function SummaryHeader({ panel, state, notesRef, settingsOpen, onOpenSettings }: SummaryHeaderProps) {
  const isGenerating = state.status === 'generating';
  const hasText = Boolean(state.draft?.text ?? state.content);
  if (!hasText && !(isGenerating && state.generationCount > 0)) return <StudyArtifactHeader />;

  const settings = (
    <SettingsSummaryChip
      title={m.study_summary_settings()}
      label={describeSettings(state.draft ?? state)}
      compact={panel.compactSettings}
      open={settingsOpen}
      onClick={onOpenSettings}
    />
  );
  const actions = (
    <>
      {hasText && <LockToggle {...panel} />}
      {hasText && state.status === 'ready' && (
        <SaveAsPdfButton
          baseName="study-notes"
          title={m.study_tab_summary()}
          lecture={panel.sourceRef}
          content={notesRef}
        />
      )}
      <SummaryActionsMenu disabled={isBusy(state)} onRegenerate={onOpenSettings} />
    </>
  );
  return <StudyArtifactHeader context={settings} actions={actions} />;
}
