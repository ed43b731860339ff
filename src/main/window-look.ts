import type { WindowLook } from './platform/port.ts';

export const windowLook: WindowLook = {
  title: 'Mivex',
  width: 1440,
  height: 940,
  minWidth: 640,
  minHeight: 560,
  background: { light: '#f6f6f7', dark: '#202124' },
};
