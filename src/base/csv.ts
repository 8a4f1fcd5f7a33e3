// Tables as text, the way spreadsheets read and write them.

/** Many spreadsheet programs tell one another in a line before the header what parts the cells. */
const FIRST_LINE = /^\s*"?sep=([^\r\n])"?[ \t]*(\r\n?|\n|$)/i;

/**
 * Comma, semicolon and tab all part cells, unless fewer are given or the table names one of them. Cells are trimmed,
 * and blank rows left out.
 */
export function parseCSV(table: string, separators = ',;\t'): string[][] {
  const named = FIRST_LINE.exec(table);
  const text = table.slice(named?.[0].length ?? 0);
  if (named) separators = named[1];
  const rows = [['']];
  const parting = separators.replace(/[\\\]^-]/g, '\\$&');
  // A quoted stretch, a line end, a separator, or plain text.
  const tokens = new RegExp(`"((?:[^"]+|"")*)"?|\\r\\n?|[\\n${parting}]|[^"\\r\\n${parting}]+`, 'g');
  for (const [token, quoted] of text.matchAll(tokens)) {
    const row = rows.at(-1)!;
    if (/^[\r\n]/.test(token)) rows.push(['']);
    else if (separators.includes(token)) row.push('');
    else row[row.length - 1] += quoted?.replaceAll('""', '"') ?? token;
  }
  return rows.map(row => row.map(cell => cell.trim())).filter(row => row.some(Boolean));
}

/** For `parseCSV`: where semicolons or tabs part the header, a comma in a row belongs to a number, as in 41,3. */
export function separatorsOf(text: string): string {
  const header = text
    .replace(/"(?:[^"]|"")*"/g, '')
    .trimStart()
    .split(/[\r\n]/, 1)[0];
  return /[;\t]/.test(header) && !header.includes(',') ? ';\t' : ',;\t';
}

export const csvCell = (value: unknown): string => `"${String(value ?? '').replaceAll('"', '""')}"`;

/** Every cell in quotes; no line end after the last row. */
export const csvText = (rows: unknown[][]): string => rows.map(row => row.map(csvCell).join(',')).join('\n');
