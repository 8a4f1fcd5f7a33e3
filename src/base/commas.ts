// Commas in typed numbers: 12,5 and 0,125 are decimal everywhere. Another comma before exactly three
// digits can mean two things, which the field decides.
import { Unread } from './unread';

/** What 5,000 is: 5, 5000, or asked back. */
export type Commas = 'decimal' | 'thousands' | 'refused';

const NUMBER = /(?<![\w.,])[.,]?\d[\d.,]*/g;
const GROUPED = /^[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/;

/** The text with a point in each number that has decimals, and without the commas between thousands. */
export const pointed = (text: string, commas: Commas): string =>
  text.includes(',') ? text.replace(NUMBER, number => pointedNumber(number, commas)) : text;

function pointedNumber(text: string, commas: Commas): string {
  const [whole, ...parts] = text.split(',');
  if (!parts.length) return text;
  const grouped = GROUPED.test(text);
  const together = text.replaceAll(',', '');
  if (parts.length > 1 || text.includes('.')) {
    if (grouped) return together;
    // 1.200,5 is how much of Europe writes it.
    if (parts.length === 1 && /^[1-9]\d{0,2}(\.\d{3})+$/.test(whole))
      return `${whole.replaceAll('.', '')}.${parts[0]}`;
    throw new Unread(`"${text}" is no number`);
  }
  const decimal = `${whole}.${parts[0]}`;
  if (!grouped || commas === 'decimal') return decimal;
  if (commas === 'thousands') return together;
  throw new Unread(`${text} can mean two things: write ${Number(decimal)} or ${together}`);
}
