import { expect, test } from 'vitest';
import { newer } from './versions';

test.each([
  ['0.24.0', '0.23.9', true],
  ['0.9.0', '0.23.1', false],
  ['0.23.10', '0.23.9', true],
  ['1.0', '0.99.99', true],
  ['1.2', '1.2.0', false],
  ['1.2.x', '1.2.0', false],
  ['1.2.1beta', '1.2', true],
])('%s is newer than %s: %s', (a, b, is) => expect(newer(a, b)).toBe(is));
