/** The time for what comes after `latest`, also when a wrong clock has dated that in the future. */
export const timeAfter = (latest: unknown, now = new Date()): string =>
  new Date(Math.max(now.getTime(), (Date.parse(String(latest)) || 0) + 1)).toISOString();
