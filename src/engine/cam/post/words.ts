// Numbers and comments as a control reads them. Nothing from a design gets into a program but through here.

/** Comments that begin so are commands to some controls: they open files, or run code. */
const ACTIVE = /^\s*((msg|debug|print|abort|axis|py\w*|log\w*)\s*,|(probe|log)(open|close)|pyreload)/i;

/** One line without parentheses, short enough for any control. */
export const plainText = (text: unknown): string =>
  String(text)
    .replace(/[\p{Cc}\u2028\u2029]+/gu, ' ')
    .replaceAll('(', '[')
    .replaceAll(')', ']')
    .slice(0, 110);

export function comment(text: unknown): string {
  const plain = plainText(text);
  return `(${ACTIVE.test(plain) ? '- ' : ''}${plain})`;
}

const UTF8 = new TextEncoder();
/** Bytes that controls of the Grbl family obey at once wherever they stand. 0x98 and 0x9F, as in Ø and ß, are none. */
const OBEYED = /[!~\x80-\x97\x99-\x9e\xa0-\xa4]/;
const isObeyed = (letter: string) => OBEYED.test(String.fromCharCode(...UTF8.encode(letter)));

/** A comment for such a control: "Äußere Tasche!" would open the safety door and hold the feed. */
export const unheard = (line: string): string =>
  line.replace(/[!~]|[^ -~]/gu, letter => {
    if (!isObeyed(letter)) return letter;
    const [plain] = letter === '×' ? 'x' : letter.normalize('NFKD');
    return isObeyed(plain) ? '-' : plain;
  });

export function finite(value: unknown, what: string): number {
  if (typeof value !== 'number' || !(Math.abs(value) < 1e9))
    throw new Error(`${what} is not a usable number`);
  return value;
}

export const POWERS = [1, 10, 100, 1e3, 1e4, 1e5];

/** The digits behind the point, each made when first needed. */
const FRACTIONS = POWERS.map(power => new Array<string>(power));

/** With exactly so many decimals, and never minus zero. Several times as fast as `toFixed`. */
export function fixed(value: number, decimals: number): string {
  const power = POWERS[decimals];
  const units = Math.round(Math.abs(finite(value, 'A position or size in the toolpath')) * power);
  const whole = Math.floor(units / power);
  const part = units - whole * power;
  const fraction = decimals ? (FRACTIONS[decimals][part] ??= `.${String(power + part).slice(1)}`) : '';
  return value < 0 && units ? `-${whole}${fraction}` : whole + fraction;
}
