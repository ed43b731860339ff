import { getLocale } from '#messages/text';
import { SEOUL_TIME_ZONE } from '#shared/seoul';

/** Takes a day (YYYY-MM-DD) or an instant. The format is kept: making one takes longer than drawing a row. */
function inSeoul(options: Intl.DateTimeFormatOptions) {
  const formats = new Map<string, Intl.DateTimeFormat>();
  return (time: string): string => {
    const locale = getLocale();
    const format =
      formats.get(locale) ?? new Intl.DateTimeFormat(locale, { ...options, timeZone: SEOUL_TIME_ZONE });
    formats.set(locale, format);
    const instant = Date.parse(time);
    return Number.isNaN(instant) ? '' : format.format(instant);
  };
}

export const numericDate = inSeoul({});
export const monthAndYear = inSeoul({ year: 'numeric', month: 'long' });
export const monthAndDay = inSeoul({ month: 'short', day: 'numeric' });
export const weekdayAndDay = inSeoul({ weekday: 'short', month: 'short', day: 'numeric' });
export const fullDate = inSeoul({ weekday: 'short', year: 'numeric', month: 'short', day: 'numeric' });
export const dayAndTime = inSeoul({
  weekday: 'short',
  year: 'numeric',
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: 'numeric',
});
export const dateAndTime = inSeoul({
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: 'numeric',
  second: 'numeric',
});
