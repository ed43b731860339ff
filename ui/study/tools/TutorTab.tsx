import { SquareDashedMousePointer } from 'lucide-react';
import { useEffect, useState } from 'react';
import { text } from '#messages/text';
import { Button } from '../../kit/Button.tsx';
import { Attachment, Composer } from '../../kit/Conversation.tsx';
import type { ScreenshotCapture } from '../../pdf/images/index.ts';
import type { TutorTabProps } from './inputs.ts';
import styles from './TutorTab.module.css';
import { Unavailable } from './unavailable.tsx';

const selectArea = text('Select PDF area', 'PDF 영역 선택');
const dragHint = text('Drag across the PDF to select an area.', 'PDF에서 설명이 필요한 영역을 드래그하세요.');
const selection = text('Page {page} selection', '{page}페이지 선택');
const removeSelection = text('Remove selection', '선택 영역 지우기');

export function TutorTab(props: TutorTabProps) {
  const { screenshotCaptureActive, capturedScreenshot, onScreenshotConsumed } = props;
  const [attachment, setAttachment] = useState<ScreenshotCapture | null>(null);

  useEffect(() => {
    if (!capturedScreenshot) return;
    setAttachment(capturedScreenshot);
    onScreenshotConsumed();
  }, [capturedScreenshot, onScreenshotConsumed]);

  const actions = (
    <>
      <Button
        variant="ghost"
        aria-pressed={screenshotCaptureActive}
        disabled={!props.canCaptureScreenshot}
        onClick={props.onToggleScreenshotCapture}
      >
        <SquareDashedMousePointer />
        {selectArea()}
      </Button>
      <span role="status">{screenshotCaptureActive && dragHint()}</span>
    </>
  );

  return (
    <>
      <Unavailable tab="tutor" />
      <Composer className={styles.composer} actions={actions}>
        {attachment && (
          <Attachment
            picture={attachment.dataUrl}
            name={selection({ page: attachment.page })}
            removeLabel={removeSelection()}
            onRemove={() => setAttachment(null)}
          />
        )}
      </Composer>
    </>
  );
}
