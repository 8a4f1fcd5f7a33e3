import { expect, test } from 'vitest';
import { foreignText } from './foreign-text';

test.each([
  ['UTF-8', [0x47, 0x72, 0xc3, 0xb6, 0xc3, 0x9f, 0x65]],
  ['UTF-8 with its mark', [0xef, 0xbb, 0xbf, 0x47, 0x72, 0xc3, 0xb6, 0xc3, 0x9f, 0x65]],
  ['a western Windows', [0x47, 0x72, 0xf6, 0xdf, 0x65]],
  ['UTF-16', [0xff, 0xfe, 0x47, 0, 0x72, 0, 0xf6, 0, 0xdf, 0, 0x65, 0]],
])('text in %s', (_, bytes) => expect(foreignText(Uint8Array.from(bytes))).toBe('Größe'));

test('signs that are in the page of Windows alone', () => {
  expect(foreignText(Uint8Array.of(0x80, 0x96, 0x93))).toBe('€–“');
});

test.each([
  ['windows-1250', 'Wałek, Śruba, Sworzeń'],
  ['windows-1250', 'Größe, Wałek'],
  ['windows-1250', 'Hřídel'],
  ['windows-1250', 'Átmérő'],
  ['windows-1251', 'Вал, M8, 10 мм'],
  ['windows-1252', 'Größe, ø8, m³, été, Più'],
  ['windows-1252', 'Tamaño, Épaisseur, où, Bøsning, Posição'],
])('the words tell that a text is in %s: %s', (page, text) => {
  const all = new TextDecoder(page).decode(Uint8Array.from({ length: 256 }, (_, code) => code));
  expect(foreignText(Uint8Array.from(text, sign => all.indexOf(sign)))).toBe(text);
});
