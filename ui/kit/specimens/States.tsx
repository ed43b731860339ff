import { Calendar } from 'lucide-react';
import { Button } from '../Button.tsx';
import { EmptyState, LoadFailure, Notice, StateWord } from '../Notice.tsx';
import { toast } from '../toast.tsx';
import { Dots, Skeleton, Spinner, Waiting } from '../Waiting.tsx';
import { Line, Specimen } from './Specimen.tsx';

export function States() {
  return (
    <>
      <Specimen name="Waiting: nothing, then a spinner, then the shape of what comes">
        <Line>
          <Spinner />
          <Dots />
          <Dots fine />
        </Line>
        <Waiting>
          <Skeleton style={{ width: 176, height: 132 }} />
        </Waiting>
      </Specimen>
      <Specimen name="Empty">
        <EmptyState icon={<Calendar />}>No upcoming deadlines.</EmptyState>
      </Specimen>
      <Specimen name="Failed">
        <LoadFailure reason="The disk is full." onRetry={() => toast.info('Trying again')}>
          Could not load timetable.
        </LoadFailure>
        <Notice
          action={
            <Button variant="outline" size="sm">
              Open Settings
            </Button>
          }
        >
          Some dates could not be checked.
        </Notice>
        <Line>
          <StateWord>Open</StateWord>
          <StateWord tone="success">Submitted</StateWord>
          <StateWord tone="warning">Due today</StateWord>
          <StateWord tone="danger">Late</StateWord>
        </Line>
      </Specimen>
    </>
  );
}
