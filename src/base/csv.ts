// Tables as text, the way spreadsheets read and write them.

/** Comma, semicolon and tab all part cells, unless fewer are given. Cells are trimmed, and blank rows left out. */
export function parseCSV(text: string, separators = ',;\t'): string[][] {
  const rows = [['']];
  // A quoted stretch, a line end, a separator, or plain text.
  for (const [token, quoted] of text.matchAll(/"((?:[^"]+|"")*)"?|\r\n?|[\n,;\t]|[^"\r\n,;\t]+/g)) {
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
