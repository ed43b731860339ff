import { isMac } from '#messages/system';
import { text } from '#messages/text';
import { DropdownMenuItem } from './Menu.tsx';
import { toastFailure } from './toast.tsx';

const showOriginal = isMac
  ? text('Show original in Finder', '원본 파일을 Finder에서 보기')
  : text('Show original in its folder', '원본 파일을 폴더에서 보기');

export function ShowOriginalInFinderItem({ reveal }: { reveal: () => Promise<unknown> }) {
  return <DropdownMenuItem onSelect={() => reveal().catch(toastFailure)}>{showOriginal()}</DropdownMenuItem>;
}
