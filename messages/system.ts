declare const process: { platform: string } | undefined; // only the host has it

/** Some texts name what only a Mac has, such as the Finder. */
export const isMac = /^(darwin|Mac)/.test(
  typeof process === 'object' ? process.platform : navigator.platform,
);

/** In which else the student opens a PDF. */
export const otherApp = isMac ? { en: 'Preview', ko: 'Preview' } : { en: 'another app', ko: '다른 앱' };
