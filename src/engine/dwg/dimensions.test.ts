// Dimensions of other programs: what is measured stays what it was, however often the drawing is saved.
import { expect, test } from 'vitest';
import { dice } from '../../base/dice.test-kit';
import { dimPrims } from '../draft/dimensions';
import type { DimPoints, Draft } from '../draft/types';
import { readDwg, readDxf } from './read';
import { writeDwg, writeDxf } from './write';

/** Words are groups; "_" stands for a blank. */
const dxf = (...sections: [name: string, groups: string][]) =>
  [...sections.flatMap(([name, groups]) => `0 SECTION 2 ${name} ${groups} 0 ENDSEC`), '0 EOF']
    .join(' ')
    .split(' ')
    .map(word => word.replaceAll('_', ' '))
    .join('\n');

const labels = (D: Draft) =>
  D.ents.flatMap(e => {
    const dim: DimPoints | undefined = e.t === 'dim' ? e : e.t === 'insert' ? e.dim : undefined;
    return dim ? [dimPrims(dim, D).label] : [];
  });

/** As it was opened, and after saving in both formats. */
function everywhere(text: string): string[][] {
  const { draft } = readDxf(text);
  const saved = [readDxf(writeDxf(draft).bytes), readDwg(writeDwg(draft).bytes)];
  return [draft, ...saved.map(({ draft }) => draft)].map(labels);
}

// biome-ignore format: one style a line
const STYLES = [
  '2 HALF 144 0.5',
  '2 THREAD 3 M<>x1.5',
  '2 FIT 71 1 47 0.2 48 0.1 272 2 284 0',
  '2 LIMITS 72 1 47 0.2 48 0.1 272 1 278 44',
].map(style => `0 DIMSTYLE ${style}`).join(' ');
const FROM_33 = '10 33 20 9 13 0 23 0 14 33 24 0';

// biome-ignore format: a table
test.each([
  ['level, without an angle', '70 32 10 0 20 20 13 0 23 9 14 43 24 17', '43'],
  ['upright', '70 0 50 90 10 60 20 0 13 0 23 9 14 43 24 17', '8'],
  ['aligned, with an angle that means nothing', '70 33 50 90 10 0 20 9 13 0 23 0 14 3 24 4', '5'],
  ['radius with a text place of its own', '70 132 10 0 20 0 11 9 21 9 15 5 25 0', 'R5'],
  ['diameter', '70 3 10 -5 20 0 11 9 21 9 15 5 25 0', '⌀10'],
  ['angle of two lines, on the far side of where they cross', '70 34 13 -9 23 0 14 9 24 0 15 0 25 -9 10 0 20 9 16 -3 26 3', '90°'],
  ['three points', '70 37 15 0 25 0 13 9 23 0 14 9 24 9 10 8 20 3', '45°'],
  ['ordinate along X', '70 102 10 2 20 0 13 9 23 5 14 9 24 30', '7'],
  ['ordinate along Y', '70 38 10 2 20 0 13 9 23 5 14 30 24 5', '5'],
  ['a factor', `3 HALF ${FROM_33}`, '16.5'],
  ['a tolerance', `3 FIT ${FROM_33}`, '33 +0.20/−0.10'],
  ['limits and a comma', `3 LIMITS ${FROM_33}`, '33,2/32,9'],
  ['a thread', `3 THREAD ${FROM_33}`, 'M33x1.5'],
  ['one that differs from its style', `3 HALF ${FROM_33} 1001 ACAD 1000 DSTYLE 1002 { 1070 144 1040 2 1002 }`, '66'],
  ['a text around it', `3 FIT ${FROM_33} 1 about_<>`, 'about 33 +0.20/−0.10'],
])('%s', (_, groups, label) => {
  const text = dxf(['TABLES', STYLES], ['ENTITIES', `0 DIMENSION ${groups}`]);
  expect(everywhere(text)).toEqual([[label], [label], [label]]);
});

const ACROSS_10 = '70 3 10 -5 20 0 11 9 21 9 15 5 25 0';
test.each([
  ['4x_33_H7', FROM_33, '4x 33 H7'],
  ['(33)', FROM_33, '(33)'],
  ['33_[1.299]', FROM_33, '33'],
  ['%%c10_H7', ACROSS_10, '⌀10 H7'],
  ['2x_%%c10', ACROSS_10, '2x ⌀10'],
  ['%%cM10x1.5', `${ACROSS_10} 3 THREAD`, '⌀M10x1.5'],
])('%s, which only the picture of a dimension tells, stays with it', (shown, groups, label) => {
  const picture = `0 BLOCK 2 *D1 10 0 20 0 0 TEXT 10 0 20 0 40 3 1 ${shown} 0 ENDBLK`;
  const text = dxf(['TABLES', STYLES], ['BLOCKS', picture], ['ENTITIES', `0 DIMENSION 2 *D1 ${groups}`]);
  expect(everywhere(text)).toEqual([[label], [label], [label]]);
});

test('random lengths at random angles', () => {
  const { between, whole } = dice(47);
  const far = (most: number) => between(-most, most);
  const made = Array.from({ length: 60 }, (_, i) => {
    const [x, y, dx, dy, angle] = [far(4500), far(4500), far(450), far(450), whole(-180, 180)];
    const turn = (angle * Math.PI) / 180;
    const length = i % 2 ? Math.hypot(dx, dy) : Math.abs(dx * Math.cos(turn) + dy * Math.sin(turn));
    const groups = `0 DIMENSION 70 ${i % 2} 50 ${angle} 10 ${x} 20 ${y} 13 ${x} 23 ${y} 14 ${x + dx} 24 ${y + dy}`;
    return { groups, length };
  });
  const text = dxf(['ENTITIES', made.map(({ groups }) => groups).join(' ')]);
  const lengths = made.map(({ length }) => expect.closeTo(length, 1.99));
  for (const shown of everywhere(text)) expect(shown.map(Number)).toEqual(lengths);
});

test('other programs find the points once, and the angle before the mark of its part', () => {
  const { draft } = readDxf(
    dxf([
      'ENTITIES',
      `0 DIMENSION 50 90 ${FROM_33} 0 DIMENSION 70 1 13 0 23 0 14 9 24 9 0 LINE 10 0 20 0 11 1 21 1`,
    ]),
  );
  const groups = new TextDecoder().decode(writeDxf(draft).bytes).replace(/\r?\n/g, '|');
  const [, dimension] = /\|0\|DIMENSION\|(.*?)\|0\|[A-Z]/.exec(groups)!;
  expect(dimension.match(/\|13\|/g)).toHaveLength(1);
  expect(dimension).toMatch(/AcDbAlignedDimension.*\|50\|90\|100\|AcDbRotatedDimension/);
  expect(groups).toMatch(/AcDbAlignedDimension(?:(?!\|0\|[A-Z]).)*\|50\|45\|/);
  expect(groups).not.toContain('|AcDbLine|39|');
});
