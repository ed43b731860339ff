const PATTERN = /^(?:general|[#0?])/i;

/** A number in Excel's notation, such as `#,##0.0"%"`. Nothing for a notation of dates. */
export function formatNumber(value: number, notation: string): string | undefined {
  const [positive = '', negative, zero] = (notation || 'General').split(/;(?=(?:[^"]*"[^"]*")*[^"]*$)/);
  const ownNegative = value < 0 && negative !== undefined;
  const chosen = ownNegative ? negative : value === 0 && zero !== undefined ? zero : positive;
  const pieces = chosen
    .replace(/\[\$([^\]-]*)[^\]]*\]/g, '"$1"')
    .replace(/\[[^\]]*\]|[_*]./g, '')
    .match(/"[^"]*"|\\.|general|[#0?][#0?,.]*(?:E[+-]0+)?|./gi);
  const pattern = pieces?.find((piece) => PATTERN.test(piece));
  if (!pattern && /[ymdhs]/i.test(chosen.replace(/"[^"]*"/g, ''))) return undefined;

  const [, decimals = ''] = pattern?.replace(/E.*/, '').split('.') ?? [];
  const thousands = /,*$/.exec(pattern ?? '')?.[0].length ?? 0;
  const size = (Math.abs(value) * (pieces?.includes('%') ? 100 : 1)) / 1000 ** thousands;
  const digits = {
    minimumFractionDigits: decimals.match(/0/g)?.length ?? 0,
    maximumFractionDigits: decimals.match(/[#0?]/g)?.length ?? 0,
    useGrouping: /,[#0?]/.test(pattern ?? ''),
  };
  const write = () => {
    if (/^general/i.test(pattern ?? '')) return String(Number(size.toPrecision(10)));
    if (!pattern?.includes('E')) return size.toLocaleString('en-US', digits);
    return size.toExponential(digits.minimumFractionDigits).replace('e', 'E');
  };
  const text =
    pieces?.map((piece) => (piece === pattern ? write() : piece.replace(/^\\|"/g, ''))).join('') ?? '';
  return value < 0 && !ownNegative ? `-${text}` : text;
}
