// What the solid modeller's lists of checks and ways did: how often each was asked, and how often it helped. On random solids,
// or step by step on one design, which tells why a feature was refused: `DESIGN=part.json npm run bench modeller`, or
// `DESIGN=12` for a random one.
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
    // Many have no flat top.
    faces: d.pick([[], { select: 'top' }]),
    direction: d.pick(['inside', 'outside', 'center']),
  };
  return [solid('a', 'new'), solid('b', d.pick(ops)), solid('c', d.pick(ops)), wall] as FeatureRecord[];
}

function printCounts(counts: ReturnType<typeof takeCounts>): void {
  for (const { list, name, asked, helped } of counts.sort((a, b) => a.list.localeCompare(b.list)))
    report(`${list}: ${name}`, `asked ${asked}`, `yes ${helped}`);
}

const designOf = (name: string): FeatureRecord[] =>
  /^\d+$/.test(name) ? part(Number(name)) : JSON.parse(readFileSync(name, 'utf8')).features;

test.runIf(DESIGN)('the steps of a design', () => {
  const features = designOf(DESIGN!);
  for (const [i, { id, type, name }] of features.entries()) {
    const { errors, rawErrors, warnings } = regenerate(features, i + 1);
    const counts = takeCounts();
    report(`${i + 1}. ${name ?? type}`, errors[id] ?? warnings[id] ?? 'made');
    if (rawErrors[id]) console.log(rawErrors[id]);
    printCounts(counts.filter(({ helped }) => helped));
    const inVain = counts.filter(({ list, helped }) => !helped && !list.startsWith('checks'));
    if (inVain.length) report('tried in vain', inVain.map(({ name }) => name).join(', '));
  }
});

test.skipIf(DESIGN)('random parts', () => {
  const refused = Array.from({ length: PARTS }, (_, seed) =>
    Object.values(regenerate(part(seed)).errors).map(text => ({ seed, text })),
  );
  for (const [text, parts] of groupBy(refused.flat(), one => one.text))
    report(text, `parts ${parts.map(({ seed }) => seed).join(', ')}`);
  printCounts(takeCounts());
});
