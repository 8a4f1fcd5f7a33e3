// The codes in the texts of DWG and DXF files, both ways.

const SYMBOLS: Record<string, string> = { d: '°', c: '⌀', p: '±' };
const CODES: Record<string, string> = { '°': '%%d', '⌀': '%%c', '±': '%%p' };

export const unescaped = (text: string): string =>
  text.replace(/\\U\+([0-9a-f]{4})/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16)));

/** Each half of a surrogate pair gets a code of its own. */
const escaped = (text: string): string =>
  text.replace(
    /[\u0100-\uffff]/g,
    sign => `\\U+${sign.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}`,
  );

const withSymbols = (text: string) =>
  text.replace(/%%([dcp])/gi, (_, letter) => SYMBOLS[letter.toLowerCase()]);

export const textPlain = (text: string): string => unescaped(withSymbols(text).replace(/%%[uo]/gi, ''));

/** Read in one pass, so that an escaped backslash never starts a code. */
const MTEXT_CODE =
  /\\U\+[0-9a-fA-F]{4}|\\[\\{}P~]|\\S(?:\\U\+|[^;])*;|\\[ACFHQTWacfhqtwp](?:\\U\+|[^;\\])*;|\\[LlOoKk]|[{}]/g;

export const mtextPlain = (text: string): string =>
  withSymbols(
    text.replace(MTEXT_CODE, code => {
      const letter = code[1];
      if (letter === 'U') return unescaped(code);
      if (letter === 'S') return unescaped(code.slice(2, -1)).replace(/#|\^ ?/g, '/');
      if (letter === 'P') return '\n';
      if (letter === '~') return ' ';
      return letter && '\\{}'.includes(letter) ? letter : '';
    }),
  );

/** A line break would shift every later group of a DXF file. `narrow` files know no Unicode. */
export function nameOut(name: string, narrow: boolean): string {
  const clean = name.replace(/\p{Cc}/gu, ' ');
  return narrow ? escaped(clean) : clean;
}

export const textOut = (text: string, narrow: boolean): string =>
  nameOut(
    text.replace(/[°⌀±]/g, sign => CODES[sign]),
    narrow,
  );

export const mtextOut = (text: string, narrow: boolean): string =>
  text
    .split(/\r?\n/)
    .map(row => textOut(row.replace(/[\\{}]/g, '\\$&'), narrow))
    .join('\\P');
