import { expect, test } from 'vitest';
import '../../document/state';
import { A } from '../../state';
import { keyFor, keyMatch } from './keymap';
import '../state';

const press = (key: string, code: string, ...held: ('ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey')[]) =>
  ({ key, code, ...Object.fromEntries(held.map(name => [name, true])) }) as unknown as KeyboardEvent;

test.each([
  ['A', press('q', 'KeyA'), true], // a French keyboard
  ['Q', press('q', 'KeyA'), false],
  ['1', press('!', 'Digit1'), true],
  ['Shift+S', press('S', 'KeyS', 'shiftKey'), true],
  ['S', press('S', 'KeyS', 'shiftKey'), false],
  ['Ctrl+R', press('r', 'KeyR', 'metaKey'), true],
  ['Ctrl+R', press('r', 'KeyR', 'ctrlKey', 'altKey'), false],
  ['Del', press('Delete', 'Delete'), true],
  ['Ctrl++', press('+', 'BracketRight', 'ctrlKey'), true],
  ['E', press('e', ''), true], // an on-screen keyboard
])('%s', (text, event, expected) => {
  const plain = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false };
  expect(keyMatch({ ...plain, ...event }, text)).toBe(expected);
});

test('a shortcut is shown only where it works', () => {
  expect([keyFor('appearance'), keyFor('line')]).toEqual(['A', '']);
  A.mode = 'sketch';
  expect([keyFor('appearance'), keyFor('line')]).toEqual(['', 'L']);
  A.mode = 'model';
});
