/*
 * Holds `parseCSV` to the rows expected for separators, quotes, blank lines and a leading `sep=`
 * line, then sends rows through `csvText` and back.
 */
import { expect, test } from 'vitest';
import { csvText, parseCSV } from './csv';

test.each([
  ['a,b;c\td', [['a', 'b', 'c', 'd']]],
  [
    '\ufeffa, b \r\n\r\n , \rc,\n',
    [
      ['a', 'b'],
      ['c', ''],
    ],
  ],
  ['"1,5;\n""x""",a"b,c"d', [['1,5;\n"x"', 'ab,cd']]],
  ['a,"never closed,b', [['a', 'never closed,b']]],
  ['\ufeffsep=;\r\nd;41,3\r\n', [['d', '41,3']]],
  ['SEP=|\na|b;c', [['a', 'b;c']]],
  ['"sep=,"\na,b;c', [['a', 'b;c']]],
  ['sep=;', []],
])('%j', (text, rows) => expect(parseCSV(text)).toEqual(rows));

test('what is written is read back', () => {
  // A quote, a comma, a line break and an empty cell must all survive.
  const rows = [
    ['2" pipe', 'a,b'],
    ['', 'two\nlines'],
  ];
  expect(parseCSV(csvText(rows))).toEqual(rows);
});
