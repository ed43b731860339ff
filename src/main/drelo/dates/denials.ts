// What a quote itself takes back: whatever the model makes of it, that never confirms a date.

/** "The room may change" leaves the date as it is. */
const ofRoom = String.raw`(?<!(?:room|venue|location|seats?|장소|강의실|교실|좌석)[은는이가의]?\s(?:is\s|are\s|assignments?\s)?)`;
const doubts = new RegExp(
  [
    String.raw`\b${ofRoom}(?:tentative|provisional|subject to change|not (?:yet )?(?:certain|fixed|final|confirmed|decided|settled))`,
    String.raw`\b${ofRoom}(?:may|might|could) (?:still |yet )?(?:change|move|shift|be (?:changed|moved|postponed|rescheduled))\b`,
    String.raw`\blast (?:year|semester|term)\b`,
    String.raw`${ofRoom}변동(?!\s*(?:사항)?[은이]?\s*없)|잠정|미확정|확정되지|(?:변경|연기|조정)될 수|바뀔 수|작년|지난해|지난\s?학기`,
  ].join('|'),
  'i',
);

const foreignZone =
  /\d\s*(?:[AaPp]\.?[Mm]\.?)?\s*\(?(?:[ECMP][SD]?T|(?:UTC|GMT)(?!\s*\+\s*0?9)|BST|CES?T|AE[SD]T|IST|SGT)(?![A-Za-z])/;
const foreignTime =
  /\b(?:eastern|pacific|central|mountain|local|york|london|paris|berlin|beijing) time\b|(?:현지|미국|동부|서부|영국|유럽|중국)\s*(?:시간|시각)/i;

/** Its clock times are those of another country. */
export const isForeignTime = (quote: string) =>
  (foreignZone.test(quote) || foreignTime.test(quote)) && !/\bKST\b|Seoul|Korea|한국|서울/.test(quote);

/** "23:59" in "at 14:00 instead of 23:59". */
const deniedTime =
  /\b(?:instead of|rather than|not(?: at)?|no longer(?: at)?)\s+\d\d?(?::\d\d)?\s*(?:[ap]\.?m\b\.?)?|\d\d?\s*(?::\d\d|시(?:\s*\d\d?\s*분)?)\s*(?:이?\s*아니|대신)/gi;

export const withoutDeniedTimes = (quote: string) => quote.replace(deniedTime, ' ');

export const isDoubted = (quote: string) => doubts.test(quote);
