/** Any of these objects knows it; Node makes most of them in tens of milliseconds, which the window would wait. */
export const systemLocale = () => new Intl.PluralRules().resolvedOptions().locale;
