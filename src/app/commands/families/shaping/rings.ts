// Torus and Coil: round shapes placed by their centre.
import type { Vec3 } from '../../../../base/vec';
import { pitchOf } from '../../../../engine/kernel/derived-sizes';
import { choice, idle, length, OPERATION, plain } from '../../kit/rows';
import { firstOp, opOf } from '../../kit/shared-fields';
import { addCommands, command, made } from '../../table';
import type { Edited } from '../../types';

const CENTRE = (['x', 'y', 'z'] as const).map((key, i) => ({
  ...length(key, `Center ${key.toUpperCase()}`),
  to: `at.${i}`,
}));
const centreOf = ([x, y, z]: Vec3 = [0, 0, 0]) => ({ x, y, z });
const diameter = <K extends string>(key: K, label: string, radius: string) => ({
  ...length(key, label),
  to: { path: radius, times: 0.5 },
});

const NORMALS: Record<string, Vec3> = { XY: [0, 0, 1], XZ: [0, 1, 0], YZ: [1, 0, 0] };
const planeOf = (dir?: Vec3): string =>
  Object.keys(NORMALS).find(plane => NORMALS[plane].every((v, i) => v === Math.abs(dir?.[i] ?? 0))) ?? 'XY';

const torus = command({
  name: 'Torus',
  tip: 'Makes a ring with a round section.',
  feature: 'torus',
  defaults: (record: Edited<'torus'>) => ({
    plane: planeOf(record?.dir),
    ...centreOf(record?.at),
    dia: 2 * (record?.R ?? 20),
    tube: 2 * (record?.r ?? 4),
    op: record ? (record.op ?? 'new') : firstOp(),
  }),
  fields: () => [
    choice(
      'plane',
      'Plane',
      ...Object.keys(NORMALS).map((plane): [string, string, string] => [plane, `${plane} plane`, 'plane']),
    ),
    ...CENTRE,
    diameter('dia', 'Inner Diameter', 'R'),
    diameter('tube', 'Torus Diameter', 'r'),
    OPERATION,
  ],
  build: (v, { record }) =>
    made('torus', {
      name: 'Torus',
      at: [v.x, v.y, v.z],
      R: v.dia / 2,
      r: v.tube / 2,
      // A ring that a script has tilted stays so until another plane is chosen.
      dir: record?.dir && planeOf(record.dir) === v.plane ? record.dir : NORMALS[v.plane],
      op: opOf(v.op),
    }),
});

const coil = command({
  name: 'Coil',
  tip: 'Makes a spring from two of its height, pitch and revolutions.',
  feature: 'coil',
  defaults(record: Edited<'coil'>) {
    const { height = 30, pitch = 5, turns, turnsWith } = record ?? {};
    return {
      plane: 'XY',
      ...centreOf(record?.at),
      ctype: turnsWith === 'height' ? 'rh' : turnsWith === 'pitch' ? 'rp' : 'hp',
      dia: 2 * (record?.radius ?? 10),
      height,
      rev: turns ?? height / pitch,
      pitch,
      rot: record?.lefthand ? 'ccw' : 'cw',
      section: record?.sectionType ?? 'circle',
      size: record?.section ?? 2,
      op: record?.op ?? 'new',
    };
  },
  fields: () => [
    idle(choice('plane', 'Plane', ['XY', 'XY plane', 'plane'])),
    ...CENTRE,
    choice(
      'ctype',
      'Type',
      ['rh', 'Revolution and Height', 'coil'],
      ['rp', 'Revolution and Pitch', 'coil'],
      ['hp', 'Height and Pitch', 'coil'],
    ),
    diameter('dia', 'Diameter', 'radius'),
    { ...length('height', 'Height'), when: v => v.ctype !== 'rp' },
    {
      ...plain('rev', 'Revolutions'),
      when: v => v.ctype !== 'hp',
      to: 'turns',
    },
    { ...length('pitch', 'Pitch'), when: v => v.ctype !== 'rh' },
    choice('rot', 'Rotation', ['cw', 'Clockwise'], ['ccw', 'Counterclockwise']),
    choice(
      'section',
      'Section',
      ['circle', 'Circular', 'circle'],
      ['square', 'Square', 'rect'],
      ['triangle', 'Triangular (external)', 'polygon'],
    ),
    { ...length('size', 'Section Size'), to: 'section' },
    OPERATION,
  ],
  build: v =>
    made('coil', {
      name: 'Coil',
      at: [v.x, v.y, v.z],
      radius: v.dia / 2,
      pitch: v.ctype === 'rh' ? pitchOf(v.height, v.rev) : v.pitch,
      height: v.ctype === 'rp' ? v.rev * v.pitch : v.height,
      ...(v.ctype !== 'hp' && { turns: v.rev, turnsWith: v.ctype === 'rh' ? 'height' : 'pitch' }),
      lefthand: v.rot === 'ccw',
      sectionType: v.section,
      section: v.size,
      op: opOf(v.op),
    }),
});

addCommands({ torus, coil });
