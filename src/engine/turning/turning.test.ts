import { beforeAll, expect, test } from 'vitest';
import type { Vec3 } from '../../base/vec';
import { block, contextOf, machined, post } from '../cam/parts.test-kit';
import { postProcess } from '../cam/post';
import type { CamOperation, MachiningContext } from '../cam/types';
import { cut, polygonFace, revolve } from '../kernel/occt';
import { loadKernel } from '../kernel/occt/node';
import { at, BORE } from './profile';

/** Radius and Z in turns, revolved about an axis that is not the origin's. */
function turned(...numbers: number[]): MachiningContext {
  const points = numbers.flatMap((r, i): Vec3[] => (i % 2 ? [] : [[7 + r, -3, numbers[i + 1]]]));
  return contextOf(revolve(polygonFace(points), [7, -3, 0], [0, 0, 1]));
}

const parts = {} as Record<'steps' | 'shaft' | 'tube' | 'square' | 'collar', MachiningContext>;

beforeAll(async () => {
  await loadKernel();
  parts.steps = turned(0, 0, 20, 0, 20, 20, 15, 20, 15, 40, 10, 40, 10, 70, 0, 70);
  // A chamfer, a relief groove of 5 behind the thread, a taper, and a counterbore.
  parts.shaft = turned(
    8,
    0,
    25,
    0,
    25,
    10,
    20,
    20,
    20,
    30,
    14,
    30,
    14,
    35,
    16,
    35,
    16,
    59,
    15,
    60,
    11,
    60,
    11,
    45,
    8,
    45,
  );
  parts.tube = contextOf(cut(post(30, 0, 0, 0, 10), [post(10, 0, 0, 0, 10)]));
  parts.square = contextOf(block(20, 20, 40));
  parts.collar = turned(0, 0, 10, 0, 10, 20, 8, 20, 8, 22, 15, 22, 15, 30, 0, 30);
});

const pathOf = (op: CamOperation) =>
  op.toolpath!.moves.map(({ k, x, z, thread }) => ({ k, r: x - 7, z, thread }));

test('the finishing path, revolved, is the part', () => {
  const path = pathOf(machined(parts.steps, 'turnfinish', 71)).filter(({ k }) => k === 'c');
  const volume = path.slice(1).reduce((sum, b, i) => sum + Math.PI * b.r ** 2 * (path[i].z - b.z), 0);
  expect(volume / (Math.PI * (400 * 20 + 225 * 20 + 100 * 30))).toBeCloseTo(1, 4);
});

test('a thread is cut in passes of equal area, also behind a chamfer', () => {
  const op = machined(parts.steps, 'turnthread', 73);
  const depths = pathOf(op).flatMap(({ r, thread }) => (thread ? [(10 - r).toFixed(3)] : []));
  expect(depths).toEqual(['0.376', '0.531', '0.651', '0.751', '0.840', '0.920', '0.920']);
  expect(op.toolpath!.lathe).toMatchObject({ length: 30, major: 20, passes: 7 });
  expect(machined(parts.shaft, 'turnthread', 73).toolpath!.lathe).toMatchObject({ length: 25, major: 32 });
});

test.each<[CamOperation['type'], number, Partial<CamOperation>, number]>([
  ['turnface', 70, { stepdown: 0.4 }, 3],
  ['turnrough', 70, {}, 9],
  ['turnfinish', 71, {}, 1],
  ['turnrough', 74, { side: 'inner' }, 2],
  ['turnfinish', 74, { side: 'inner' }, 1],
  ['turngroove', 72, { peckDepth: 0.5 }, 2],
  ['turnpart', 72, {}, 1],
])('%s with tool %i and %o stays out of the part', (kind, tool, more, passes) => {
  const op = machined(parts.shaft, kind, tool, more);
  expect(op.toolpath?.lathe?.passes ?? op.error).toBe(passes);
  const { P } = parts.shaft.latheProfile();
  const inside = (r: number, z: number) =>
    [z - 0.01, z + 0.01].every(h => h > 0 && h < 60 && r < at(P, h) - 0.01 && r > at(P, h, BORE) + 0.01);
  const path = pathOf(op);
  const points = path
    .slice(1)
    .flatMap((b, i) =>
      Array.from({ length: 50 }, (_, n) => [
        b.r + ((path[i].r - b.r) * n) / 50,
        b.z + ((path[i].z - b.z) * n) / 50,
      ]),
    );
  expect(points.filter(([r, z]) => inside(r, z) || (tool === 72 && inside(r, z - 3)))).toEqual([]);
  if (kind === 'turngroove') expect(Math.min(...path.map(({ r }) => r))).toBeCloseTo(14, 6);
  if (kind === 'turnpart') expect(op.toolpath!.lathe!.to).toBe(7.5);
});

test('chamfers break the front corner and each shoulder, and a single groove goes to its diameter', () => {
  const ends = pathOf(machined(parts.steps, 'turnchamfer', 71)).filter(({ k }) => k === 'c');
  expect(ends.map(({ r, z }) => (r + z).toFixed(3))).toEqual([
    '79.500',
    '79.500',
    '54.500',
    '54.500',
    '39.500',
    '39.500',
  ]);
  expect(machined(parts.steps, 'turnsingle', 72, { diameter: 12 }).toolpath!.lathe).toMatchObject({
    at: 60,
    to: 6,
  });
});

test.each<[keyof typeof parts, CamOperation['type'], number, Partial<CamOperation>, string]>([
  ['square', 'turntransfer', 1, {}, 'not round'],
  ['steps', 'turnface', 1, {}, 'Turning Face needs a lathe tool'],
  ['steps', 'turnrough', 70, { side: 'inner' }, 'Boring needs a boring bar'],
  ['steps', 'turnrough', 74, { side: 'inner' }, 'no bore to turn'],
  ['tube', 'turnfinish', 74, { side: 'inner' }, 'Ø16 mm hole to get in, and the hole here is Ø10 mm'],
  ['steps', 'turngroove', 72, {}, 'No groove'],
  ['collar', 'turngroove', 72, {}, 'is 2 mm wide, narrower than the 3 mm blade'],
  ['collar', 'turnthread', 73, { threadStart: 10 }, 'a larger diameter stands there'],
  ['steps', 'turnthread', 73, { threadLength: 35 }, 'run into a larger diameter'],
  ['steps', 'turnsingle', 72, { position: 68 }, 'past the back'],
])('%s, %s with tool %i and %o is refused', (part, kind, tool, more, text) => {
  expect(machined(parts[part], kind, tool, more).error).toContain(text);
});

test('what a tool would hit or leave standing is said, and a modelled chamfer is not cut again', () => {
  const warning = (...job: Parameters<typeof machined>) => machined(...job).toolpath!.warning;
  expect(warning(parts.steps, 'turnthread', 73)).toContain('from a shoulder');
  expect(warning(parts.steps, 'turnthread', 73, { threadLength: 28 })).toBeUndefined();
  expect(warning(parts.shaft, 'turnthread', 73)).toBeUndefined();
  expect(warning(parts.collar, 'turnfinish', 71)).toContain('turn it from the other end');
  expect(warning(parts.shaft, 'turnfinish', 71)).toBeUndefined();
  expect(
    Math.max(...pathOf(machined(parts.shaft, 'turnchamfer', 71)).map(({ k, z }) => (k === 'c' ? z : 0))),
  ).toBeCloseTo(30.2);
  expect(machined(parts.tube, 'turnfinish', 74, { side: 'inner', boreStart: 9 }).error).toContain('Ø10 mm');
});

test('a drill on the lathe counts from the middle of the front face', () => {
  const { tube } = parts;
  const ops = [machined(tube, 'turnface', 70), machined(tube, 'drill', 21)];
  for (const posted of [ops, ops.slice(1)])
    expect(postProcess({ ...tube.setup, ops }, posted, tube, { post: 'linuxcnc' })).toMatch(
      /G81 X0.000 Y0.000 Z-13.50\d/,
    );
});
