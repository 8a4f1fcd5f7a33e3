import { test } from 'vitest';
import { dxfToEntities } from '../../src/engine/importers';
import { median, ms, report } from '../measure';

test('drawings from files', () => {
  const line = (i: number) =>
    `0\nLINE\n5\n${i.toString(16)}\n8\n0\n10\n${i}.125\n20\n1.5\n30\n0.0\n11\n${i}.5\n21\n9.25\n`;
  const text = `0\nSECTION\n2\nENTITIES\n${Array.from({ length: 80_000 }, (_, i) => line(i)).join('')}0\nENDSEC\n`;
  report(`DXF of ${(text.length / 1e6).toFixed(1)} MB`, ms(median(() => dxfToEntities(text), 5)));
});
