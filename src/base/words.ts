// Small turns of English for messages and captions.

/** "1 hole", "2 holes"; for things whose plural takes an s. */
export const counted = (n: number, thing: string): string => `${n} ${thing}${n === 1 ? '' : 's'}`;

export const capital = (text: string): string => text[0].toUpperCase() + text.slice(1);

const ONES =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  );
const TENS = 'twenty thirty forty fifty sixty seventy eighty ninety'.split(' ');
const PARTS: Record<string, string> = { 5: 'a half', 25: 'a quarter', 75: 'three quarters' };

function wholeInWords(n: number): string {
  if (n >= 100) return String(n);
  return ONES[n] ?? TENS[Math.floor(n / 10) - 2] + (n % 10 ? `-${ONES[n % 10]}` : '');
}

/** "12.5" is twelve and a half, "3.14" three point one four. */
export function inWords(number: string): string {
  const [whole, decimals = ''] = number.split('.');
  const [before, part] = [Number(whole), decimals.replace(/0+$/, '')];
  if (PARTS[part]) return before ? `${wholeInWords(before)} and ${PARTS[part]}` : PARTS[part];
  return [wholeInWords(before), ...(part ? ['point', ...[...part].map(digit => ONES[+digit])] : [])].join(
    ' ',
  );
}

/** "A", "A and B", "A, B and C". */
export const listInWords = (things: string[]): string => new Intl.ListFormat('en-GB').format(things);

/** "A, B, C and 9 more". */
export const someInWords = (things: string[], most = 3): string =>
  listInWords(things.length > most + 1 ? [...things.slice(0, most), `${things.length - most} more`] : things);
