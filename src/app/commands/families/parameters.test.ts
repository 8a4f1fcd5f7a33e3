// A parameter can be typed into every number of every dialog, under every choice, and drives the feature from there.
import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../../engine/kernel/occt/node';
import type { FeatureRecord } from '../../../engine/kernel/types';
import { rebuild } from '../../document/rebuild';
import { evaluateParams } from '../../params/propagate';
import type { SelectionItem } from '../../selection/types';
import { A } from '../../state';
import { LiveCommand } from '../dialog/command';
import { isActing, typeNumber } from '../dialog/numbers';
import { makeRecord } from '../dialog/record';
import { CMDS } from '../table';
import type { CommandDef, DialogField } from '../types';
import '.';

beforeAll(loadKernel);

const PICKS: Record<string, SelectionItem | number> = {
  bodies: { kind: 'body', body: 'b' },
  faces: { kind: 'face', body: 'b', faceId: 1, point: [0, 0, 10], normal: [0, 0, 1], planar: true },
  edges: { kind: 'edge', body: 'b', id: 1, mid: [0, -10, 10] },
  points: { kind: 'point', body: 'b', point: [0, 0, 10], normal: [0, 0, 1] },
  cpoints: { kind: 'point', body: 'b', point: [0, 0, 10], normal: [0, 0, 1] },
  planes: { kind: 'plane', id: 'XY' },
  axes: { kind: 'axis', id: 'Z' },
  curves: { kind: 'curve', sketch: 's', entity: 'c' },
  profiles: 0,
};

type Choice = [field: string, value: unknown];

/** The dialog with something picked in each of its fields, and one choice made. */
function opened(def: CommandDef, choice?: Choice): LiveCommand {
  const cmd = new LiveCommand(def, null);
  A.cmd = cmd;
  for (const { key, type, filter = 'faces' } of cmd.fields)
    if (type === 'sel' && PICKS[filter]) cmd.values[key] = [PICKS[filter]];
  if (!choice) return cmd;
  const [key, value] = choice;
  cmd.values[key] = value;
  cmd.fields.find(field => field.key === key)!.onChange?.(value, cmd);
  cmd.redraw();
  return cmd;
}

function choicesOf(cmd: LiveCommand): Choice[] {
  const optionsOf = ({ type, options = [] }: DialogField) =>
    type === 'check' ? [[true], [false]] : typeof options === 'function' ? options(cmd) : options;
  return cmd.fields.flatMap(field => optionsOf(field).map(([value]): Choice => [field.key, value]));
}

/** What the dialog makes with `p` typed into the field; nothing where these picks are not what it needs. */
function madeWith(cmd: LiveCommand, key: string, p: number): FeatureRecord | null {
  A.params = { p: { expr: String(p) } };
  if (!typeNumber(cmd, key, 'p')) throw new Error(`${key} refuses ${p}`);
  try {
    return makeRecord(cmd);
  } catch {
    return null;
  }
}

/** The record after the parameter has changed. */
function driven(record: FeatureRecord, p: number): FeatureRecord {
  const { features } = A;
  A.features = [...features, structuredClone(record)];
  A.params.p.expr = String(p);
  evaluateParams();
  const after = A.features.at(-1)!;
  A.features = features;
  return after;
}

const rounded = (record: FeatureRecord) =>
  JSON.parse(JSON.stringify(record, (_, v) => (typeof v === 'number' ? Number(v.toFixed(6)) + 0 : v)));

test('a changed parameter makes of each feature what the dialog would make with the new value', () => {
  const ring = { id: 'c', t: 'circle', c: [40, 4], r: 3 };
  A.features = [
    { id: 's', type: 'sketch', plane: 'XZ', constraints: [], entities: [ring] },
    { id: 'b', type: 'box', w: 20, d: 20, h: 10 },
  ] as FeatureRecord[];
  rebuild();
  let tried = 0;
  for (const [id, def] of CMDS) {
    if (!def.feature || !def.fields || !def.build || def.sketch || def.form) continue;
    for (const choice of [undefined, ...choicesOf(opened(def))]) {
      const first = opened(def, choice);
      for (const { key, most = Number.POSITIVE_INFINITY } of first.fields.filter(
        field => field.type === 'number' && isActing(field, first),
      )) {
        const was = Number(first.values[key]) || 0;
        const way = was + 2 > most ? -0.5 : 1;
        const record = madeWith(opened(def, choice), key, was + way);
        const wanted = madeWith(opened(def, choice), key, was + 2 * way);
        if (!record || !wanted) continue;
        tried++;
        const place = `${id}: ${key}${choice ? ` with ${choice.join(' ')}` : ''}`;
        expect(Object.values(record.exprs ?? {}).join(), `${place} keeps its parameter`).toMatch(/\bp\b/);
        expect(rounded(driven(record, was + 2 * way)), place).toEqual(rounded(wanted));
      }
    }
  }
  A.cmd = null;
  expect(tried).toBeGreaterThan(1000);
});

test('a box that a script has tied to a parameter stays tied when its dialog changes another size', () => {
  A.params = { p: { expr: '20' } };
  const box = { id: 'x', type: 'box', size: [20, 20, 10], exprs: { 'size.0': 'p' } } as FeatureRecord;
  const cmd = new LiveCommand(CMDS.get('box')!, box);
  cmd.values.h = 30;
  expect(driven(makeRecord(cmd)!, 25)).toMatchObject({ w: 25, d: 20, h: 30 });
});
