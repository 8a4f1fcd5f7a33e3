import { expect, test } from 'vitest';
import { greeting } from './chat-view';
import { blocksOf, firstPython } from './markdown';

test('lists, headings, marks, and a block that is still coming', () => {
  expect(blocksOf('## Steps\n1. **Press `E`**\n2) `a ** b ** c`\n - x\n\n##### <b>\n```js\nlet a\n')).toEqual(
    [
      { kind: 'paragraph', text: [{ bold: ['Steps'] }] },
      {
        kind: 'numbers',
        start: 1,
        items: [[{ bold: ['Press ', { code: 'E' }] }], [{ code: 'a ** b ** c' }]],
      },
      { kind: 'bullets', start: 1, items: [['x']] },
      { kind: 'paragraph', text: ['##### <b>'] },
      { kind: 'code', lang: 'js', code: 'let a', whole: false },
    ],
  );
});

test.each([
  ['```PY \nkn.a()\n```\n```python\nkn.b()\n```', 'kn.a()'],
  ['```\nimport kelderon\n```', 'import kelderon'],
  ['```js\nkn.a()\n```\nUse kn.b\n```python\nkn.c()\n```', 'kn.c()'],
  ['```python\nunkn.a()\n```', null],
  ['```python\nkn.a()\n', null],
  ['```kn.a()```', null],
])('the script of %j', (reply, script) => expect(firstPython(reply)).toBe(script));

test('the greeting follows the clock', () => {
  expect([4, 5, 12, 17, 21].map(hour => greeting('', hour)).join(' ')).toBe(
    'Good night! Good morning! Good afternoon! Good evening! Good night!',
  );
  expect(greeting('Duz Raduviru', 9)).toBe('Good morning Duz!');
});
