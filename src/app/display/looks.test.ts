import { expect, test } from 'vitest';
import { appearance } from '../looks/appearances';
import { A } from '../state';
import { lookFor } from './bodies';

const clear = appearance('Glass - Clear')!;

test.each([
  ['a material brings its appearance', { material: 'Glass' }, clear.color, 0.3],
  ['an appearance keeps the opacity set beside it', { appearance: 'Glass - Clear', opacity: 0.8 }, clear.color, 0.8],
  ['an appearance wins over the material and over the colour', { appearance: 'Glass - Clear', material: 'Oak', color: '#ff0000' }, clear.color, undefined],
  ['what nobody knows leaves the colour', { material: 'constructor', color: '#ff0000' }, '#ff0000', undefined],
])('%s', (_, look, color, opacity) => {
  A.looks = { b: look as any };
  expect(lookFor('b')).toMatchObject({ color });
  expect(lookFor('b').opacity).toBe(opacity);
}); // biome-ignore format: a table
