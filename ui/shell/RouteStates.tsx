import { useRouter } from '@tanstack/react-router';
import { Compass } from 'lucide-react';
import * as common from '#messages/common';
import { text } from '#messages/text';
import { describeActionError } from '../data/errors.ts';
import { DeadEnd } from '../kit/DeadEnd.tsx';
import { LoadFailure, ScreenReaderTitle } from '../kit/Notice.tsx';
import { Page } from '../kit/Page.tsx';

const notShown = text('Could not open this screen.', '화면을 열지 못했어요.');
const notFound = text('There is nothing at this address.', '이 주소에는 아무것도 없어요.');

export function RouteError({ error }: { error: unknown }) {
  const router = useRouter();
  return (
    <Page narrow>
      <ScreenReaderTitle>Mivex</ScreenReaderTitle>
      <LoadFailure reason={describeActionError(error)} onRetry={() => router.invalidate()}>
        {notShown()}
      </LoadFailure>
    </Page>
  );
}

export function NotFound() {
  return (
    <DeadEnd icon={<Compass />} to="/courses" label={common.backToHome()}>
      {notFound()}
    </DeadEnd>
  );
}
