const PATTERN = /^[#0?]/;

/** A number in Excel's notation, such as `#,##0.0"%"`. Nothing for a notation of dates. */
export function formatNumber(value: number, notation: string): string | undefined {
  if (/^general$/i.test(notation) || notation === '') return String(Number(value.toPrecision(10)));
  const [positive = '', negative, zero] = notation.split(/;(?=(?:[^"]*"[^"]*")*[^"]*$)/);
  const ownNegative = value < 0 && negative !== undefined;
  const chosen = ownNegative ? negative : value === 0 && zero !== undefined ? zero : positive;
  const pieces = chosen
    .replace(/\[\$([^\]-]*)[^\]]*\]/g, '"$1"')
    .replace(/\[[^\]]*\]|[_*]./g, '')
    .match(/"[^"]*"|\\.|[#0?][#0?,.]*(?:E[+-]0+)?|./g);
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
  const written = pattern?.includes('E')
    ? size.toExponential(digits.minimumFractionDigits).replace('e', 'E')
    : size.toLocaleString('en-US', digits);
  const text =
    pieces?.map((piece) => (piece === pattern ? written : piece.replace(/^\\|"/g, ''))).join('') ?? '';
  return value < 0 && !ownNegative ? `-${text}` : text;
}
