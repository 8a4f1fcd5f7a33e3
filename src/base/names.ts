// Names that people give to things: the form in which they are compared, and what a new thing is called.

export const nameKey = (name: string): string =>
  name.normalize('NFC').trim().replace(/\s+/g, ' ').toLowerCase();

/** M2 before M10, the same in every locale. */
export const naturalOrder = new Intl.Collator('en', { numeric: true }).compare;

type Named = { name?: string };
const keysOf = (others: readonly Named[]) => new Set(others.map(({ name = '' }) => nameKey(name)));

/** `stem` with the first number that none of the others has. It counts on from their number: after a deletion that one may be taken. */
export function freeName(stem: string, others: readonly Named[], first = others.length + 1): string {
  const taken = keysOf(others);
  let n = first;
  while (taken.has(nameKey(stem + n))) n++;
  return stem + n;
}

/** The name itself, or with a number behind it if one of the others has it. */
export const nameOrNext = (name: string, others: readonly Named[]): string =>
  keysOf(others).has(nameKey(name)) ? freeName(`${name} `, others, 2) : name;

/** As a search compares texts: letters without their accents, and × typed as x. */
const searchKey = (text: string): string =>
  text.normalize('NFKD').replace(/\p{M}/gu, '').replace(/×/g, 'x').toLowerCase();

/** Whether a search for what was typed finds a text. */
export const holdsText = (text: string, typed: string): boolean =>
  searchKey(text).includes(searchKey(typed).trim());
