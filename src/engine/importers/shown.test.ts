import { describe, expect, test } from 'vitest';
import { dxfToEntities, type LeftOut, sayLeftOut, svgToEntities } from '.';

describe('of an SVG file', () => {
  const corner = (attributes: string) => `<path d="M0 0H9V9" ${attributes}/>`;
  test.each([
    ['a filled open path is closed', corner(''), 3],
    ['an unfilled one stays open', `<g fill="none">${corner('')}</g>`, 2],
    [
      'also by a class',
      `<style>.a, .b { stroke: red; fill: none }</style>${corner('class="x b" fill="red"')}`,
      2,
    ],
    ['unless it closes itself', '<path d="M0 0H9V9z" style="fill:none"/>', 3],
    ['definitions stay out', `<defs>${corner('')}</defs><clipPath>${corner('')}</clipPath>`, 0],
    ['a layer that is off stays out', `<g style="display: none">${corner('display="inline"')}</g>`, 0],
    [
      'a child may show itself',
      `<g visibility="hidden">${corner('')}${corner('visibility="visible"')}</g>`,
      3,
    ],
  ])('%s', (_, inside, lines) => expect(svgToEntities(`<svg>${inside}</svg>`)).toHaveLength(lines));
});

describe('of a DXF file', () => {
  const section = (name: string, records: string) => `0 SECTION 2 ${name} ${records} 0 ENDSEC`;
  const dxf = (entities: string, tables = '') =>
    `${section('TABLES', tables)} ${section('ENTITIES', entities)}`.split(/\s+/).join('\n');

  test.each([
    [1, 5],
    [-1, -5],
  ])('a quarter of an ellipse seen along %i is a quarter', (z, endY) => {
    const [arc] = dxfToEntities(dxf(`0 ELLIPSE 10 1 20 0 11 10 21 0 230 ${z} 40 0.5 41 0 42 ${Math.PI / 2}`));
    const { pts } = arc as { pts: number[][] };
    expect([...pts[0], ...pts.at(-1)!]).toEqual([11, 0, 1, endY].map(v => expect.closeTo(v, 9)));
  });

  test('what is hidden stays out, and what is no curve is counted', () => {
    const line = (more: string) => `0 LINE ${more} 10 0 20 0 11 1 21 1`;
    const entities = [
      line('8 Off'),
      line('60 1'),
      line('8 On'),
      '0 INSERT 2 A 0 ATTRIB 0 SEQEND 0 INSERT 0 HATCH',
    ];
    const leftOut: LeftOut = new Map();
    expect(
      dxfToEntities(dxf(entities.join(' '), '0 LAYER 2 OFF 62 -7 0 LAYER 2 On 62 7'), leftOut),
    ).toHaveLength(1);
    expect(sayLeftOut(leftOut)).toBe('Left out: 2 blocks, 1 hatch.');
  });
});
