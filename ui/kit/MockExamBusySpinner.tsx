import * as m from '#messages';
import { ScreenReaderText } from './Notice.tsx';
import styles from './Waiting.module.css';
import { Spinner } from './Waiting.tsx';

export function MockExamBusySpinner() {
  return (
    <span role="status" className={styles.busy}>
      <Spinner />
      <ScreenReaderText>{m.mock_exam_generating()}</ScreenReaderText>
    </span>
  );
}
