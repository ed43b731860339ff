import { SquareDashedMousePointer } from 'lucide-react';
import { lazy, Suspense, useState } from 'react';
import { text } from '#messages/text';
import { IconButton } from '../../kit/Button.tsx';
import type { TutorTabProps } from './inputs.ts';

// The lecture's first page doesn't wait for it.
const TutorPanel = lazy(async () => ({ default: (await import('../../assistant/index.ts')).TutorPanel }));

const selectArea = text('Select PDF area', 'PDF 영역 선택');
const dragHint = text('Drag across the PDF to select an area.', 'PDF에서 설명이 필요한 영역을 드래그하세요.');

export function TutorTab(props: TutorTabProps) {
  const { documentId, screenshotCaptureActive } = props;
  const [beside] = useState(() => ({ id: documentId, jumpToPage: props.jumpToPage }));

  return (
    <Suspense>
      <TutorPanel
        beside={beside}
        tutorPage={() => props.currentPageRef.current}
        pendingPrompt={props.pendingPrompt}
        onPromptConsumed={props.onPromptConsumed}
        attachment={props.capturedScreenshot}
        onAttachmentConsumed={props.onScreenshotConsumed}
        captureHint={screenshotCaptureActive ? dragHint() : undefined}
        captureAction={(isBusy) => (
          <IconButton
            label={selectArea()}
            aria-pressed={screenshotCaptureActive}
            disabled={isBusy || !props.canCaptureScreenshot}
            onClick={props.onToggleScreenshotCapture}
          >
            <SquareDashedMousePointer />
          </IconButton>
        )}
        onBeforeSend={props.onCancelScreenshotCapture}
      />
    </Suspense>
  );
}
