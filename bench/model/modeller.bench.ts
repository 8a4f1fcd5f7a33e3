// What the solid modeller's lists of checks and ways did: how often each was asked, and how often it helped. On random solids,
// or step by step on one design, which tells why a feature was refused: `DESIGN=part.json npm run bench modeller`.
import { readFileSync } from 'node:fs';
import { beforeAll, test } from 'vitest';
import { groupBy } from '../../src/base/maps';
import { dice } from '../../src/base/dice.test-kit';
import { regenerate } from '../../src/engine/kernel';
import '../../src/engine/kernel/features';
import { takeCounts } from '../../src/engine/kernel/occt';
import { loadKernel } from '../../src/engine/kernel/occt/node';
import type { FeatureRecord } from '../../src/engine/kernel/types';
import { report } from '../measure';

beforeAll(loadKernel);

const DESIGN = process.env.DESIGN;
const PARTS = 40;

/** Three solids that lie in each other, hollowed out. */
function part(seed: number): FeatureRecord[] {
  const d = dice(seed);
  const place = () => [0, 1, 2].map(() => d.whole(-8, 8));
  const solid = (id: string, op: string) => ({
    id,
    op,
    at: place(),
    dir: d.pick([[0, 0, 1], [1, 0, 0], [1, 2, 2]]), // biome-ignore format: directions
    ...d.pick([
      { type: 'box', w: d.whole(8, 24), d: d.whole(8, 24), h: d.whole(8, 24) },
      { type: 'cylinder', radius: d.whole(4, 12), height: d.whole(8, 24) },
      { type: 'sphere', radius: d.whole(6, 12) },
      { type: 'torus', R: d.whole(8, 12), r: d.whole(2, 5) },
    ]),
  });
  const ops = ['join', 'cut', 'intersect'];
  const wall = {
    id: 'wall',
    type: 'shell',
    thickness: 1,
    direction: d.pick(['inside', 'outside', 'center']),
  };
  return [solid('a', 'new'), solid('b', d.pick(ops)), solid('c', d.pick(ops)), wall] as FeatureRecord[];
}

function printCounts(): void {
  const counts = takeCounts().sort((a, b) => a.list.localeCompare(b.list));
  for (const { list, name, asked, helped } of counts)
    report(`${list}: ${name}`, `asked ${asked}`, `yes ${helped}`);
}

test.runIf(DESIGN)('the steps of a design', () => {
  const { features } = JSON.parse(readFileSync(DESIGN!, 'utf8')) as { features: FeatureRecord[] };
  for (const [i, { id, type, name }] of features.entries()) {
    const { errors, rawErrors, warnings } = regenerate(features, i + 1);
    report(`${i + 1}. ${name ?? type}`, errors[id] ?? warnings[id] ?? 'made');
    if (rawErrors[id]) console.log(rawErrors[id]);
    printCounts();
  }
});

test.skipIf(DESIGN)('random parts', () => {
  const refused = Array.from({ length: PARTS }, (_, seed) => Object.values(regenerate(part(seed)).errors));
  for (const [text, times] of groupBy(refused.flat(), text => text)) report(text, `${times.length} times`);
  printCounts();
});
