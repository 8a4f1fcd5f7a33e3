// Bounding Solid, Scale and Align: a body enclosed, resized or moved as a whole.
import { Wanted } from '../../kit/needed';
import { bodiesFor, bodyOf, pickedBody, ptRef, storedBody } from '../../kit/picks';
import { choice, iconRow, pickOne, plain } from '../../kit/rows';
import { opOf, OPS } from '../../kit/shared-fields';
import { pointPicks } from '../../kit/stored';
import { addCommands, command, made } from '../../table';
import type { Edited } from '../../types';

const boundsolid = command({
  name: 'Bounding Solid',
  tip: 'Makes the box or the cylinder that encloses a body.',
  feature: 'boundsolid',
  presel: bodiesFor('body'),
  defaults: (record: Edited<'boundsolid'>) => ({
    body: storedBody(record?.body),
    shape: record?.shape ?? 'box',
    op: record?.op ?? 'new',
  }),
  fields: () => [
    pickOne('body', 'Objects', 'bodies', 'a body'),
    iconRow('shape', 'Type', ['box', 'box', 'Box'], ['cylinder', 'cylinder', 'Cylinder']),
    choice('op', 'Operation', ...OPS.filter(([op]) => op !== 'cut' && op !== 'intersect')),
  ],
  build: v =>
    made('boundsolid', { name: 'Bounding Solid', body: pickedBody(v), shape: v.shape, op: opOf(v.op) }),
});

const scale = command({
  name: 'Scale',
  tip: 'Makes a body larger or smaller.',
  feature: 'scale',
  presel: bodiesFor('body'),
  defaults(record: Edited<'scale'>) {
    const [kx = 1, ky = 1, kz = 1] = record?.kxyz ?? [];
    return {
      body: storedBody(record?.body),
      point: record?.center === 'origin' ? 'origin' : 'center',
      stype: record?.kxyz ? 'nonuniform' : 'uniform',
      factor: record?.factor ?? 1.5,
      kx,
      ky,
      kz,
    };
  },
  fields: () => [
    pickOne('body', 'Entities', 'bodies', 'a body'),
    choice('point', 'Point', ['center', 'Body center', 'body'], ['origin', 'Origin', 'origin']),
    choice('stype', 'Scale Type', ['uniform', 'Uniform', 'scale'], ['nonuniform', 'Non Uniform', 'scale']),
    { ...plain('factor', 'Scale Factor', 0.1), above: 0, when: v => v.stype === 'uniform' },
    ...(['kx', 'ky', 'kz'] as const).map((key, i) => ({
      ...plain(key, `${'XYZ'[i]} Scale`, 0.1),
      above: 0,
      to: `kxyz.${i}`,
      when: (v: { stype: string }) => v.stype !== 'uniform',
    })),
  ],
  build: (v, { record }) =>
    made('scale', {
      name: 'Scale',
      body: pickedBody(v),
      factor: v.factor,
      // A fixed point that a script gave stays.
      center: v.point === 'center' && typeof record?.center === 'object' ? record.center : v.point,
      kxyz: v.stype === 'uniform' ? undefined : [v.kx, v.ky, v.kz],
    }),
});

const align = command({
  name: 'Align',
  tip: 'Moves a body so that one of its points lands on another point.',
  feature: 'align',
  presel: bodiesFor('body'),
  defaults: (record: Edited<'align'>) => ({
    body: storedBody(record?.body),
    from: pointPicks(record?.from),
    to: pointPicks(record?.to),
  }),
  fields: () => [
    pickOne('body', 'Object', 'bodies', 'the body to move'),
    { ...pickOne('from', 'From', 'cpoints', 'a point on the body'), snap: true, seat: 'rims' },
    { ...pickOne('to', 'To', 'cpoints', 'the point it should land on'), snap: true, seat: 'rims' },
  ],
  build(v, { record }) {
    const [body, from, to] = [bodyOf(v.body), ptRef(v.from[0]), ptRef(v.to[0])];
    if (!body || !from || !to) throw new Wanted('Pick the body and two points');
    return made('align', { name: 'Align', body, from, to, carries: record ? record.carries : true });
  },
});

addCommands({ boundsolid, scale, align });
