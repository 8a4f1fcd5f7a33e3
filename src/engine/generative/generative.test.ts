/*
 * Runs the generative design path on small parts of boxes and checks what comes out against counts
 * and ratios that can be worked out by hand. Most tests take a loaded space from `bracket` and go
 * through `generate` or `shapeFor`; others call `designSpace` or `evaluate` directly, and the last
 * enters at `solveGenerative` with bodies, supports and loads. `solid` and `crit` belong to the
 * coarse mesh, so they are read with that mesh, while stress, displacement and volume come from
 * the finer one where there is one. Low iteration counts keep the optimisations short.
 */
import { expect, test } from 'vitest';
import type { Vec3 } from '../../base/vec';
import { largest } from '../fem/solver/vectors';
import { materialFor } from '../fem/materials';
import { centreOf, eachFilledCell, elementFinder } from '../fem/mesh/neighbours';
import { boxBody, sideAt } from '../fem/samples.test-kit';
import { optionsOf } from '../fem/study/types';
import type { TriMesh } from '../meshops/mesh';
import { piecesOf } from '../meshops/pieces';
import { keptSurface } from '../fem/mesh/iso';
import { voxelize } from '../fem/mesh/voxelize';
import { cellVolume } from '../fem/element';
import { bracket } from './bracket.test-kit';
import { solveGenerative } from './solve-generative.job';
import {
  type DesignSpace,
  designSpace,
  evaluate,
  type GenerativeShape,
  generate,
  type Method,
  settingsFrom,
  shapeFor,
} from '.';

const [aluminum, steel] = ['Aluminum', 'Steel'].map(materialFor);

test('an obstacle takes its cells also from a preserve body, and a wall thinner than a cell is kept', () => {
  const preserve = [boxBody([10, 10, 10]), boxBody([0.5, 10, 10], [39.5, 0, 0])];
  const { mesh, keep } = designSpace(preserve, [boxBody([10, 10, 5], [5, 0, 0])], { maxCells: 32 });
  // The space is 40 × 10 × 10 mm, so 32 cells are 5 mm wide, 8 × 2 × 2. The obstacle takes 2 × 2 ×
  // 1 = 4 of them, 2 of which belonged to the 8 of the first body. The 0.5 mm wall still claims
  // the whole last layer, 4 cells.
  expect([mesh.nel, keep.filter(Boolean).length]).toEqual([32 - 4, 8 - 2 + 4]);
});

test('a box of its own takes the place of the one around the preserve bodies, and a flat one becomes thick', () => {
  // The box has no height at z = 1 and grows 5 mm to either side. At 20 × 10 × 10 mm, 16 cells are
  // 5 mm wide, 4 × 2 × 2.
  const { box, mesh } = designSpace([boxBody([2, 2, 2])], [], { box: [[0, 0, 1], [20, 10, 1]], maxCells: 16 }); // biome-ignore format: a box
  expect([box, mesh.nel]).toEqual([[[0, 0, -4], [20, 10, 6]], 16]); // biome-ignore format: a box
});

test('without a finer space a shape is checked in its own cells; a method that nobody knows is left out', () => {
  const { mesh, keep, F, mat, fixed, finer } = bracket();
  const settings = settingsFrom({ objective: 'stiff', massPct: 50, iterations: 15 });
  // The unknown method stands first, so if it were let through, the first outcome would not be the
  // milled one.
  const methods = ['casting' as Method, 'milling' as Method];
  const run = (more: object) =>
    generate({ mesh, keep, F, mat, fixed: new Set(fixed), ...more }, { ...settings, methods }, [aluminum]);
  const [[coarse], [fine]] = [run({}).outcomes, run({ finer }).outcomes];
  expect(coarse).toMatchObject({ method: 'milling', ok: true });
  expect(coarse.disp / fine.disp).toBeCloseTo(1, 1);
});

test('one shape serves both materials, and each method gives a shape of its own', () => {
  const settings = settingsFrom({
    objective: 'stiff',
    massPct: 50,
    methods: ['unrestricted', 'cutting'],
    iterations: 15,
  });
  const { shapes, outcomes } = generate(bracket(), settings, [aluminum, steel]);
  const [light, heavy] = outcomes;
  // Outcomes run method by method and material by material within each, and `shape` is an index
  // into `shapes`.
  expect(outcomes.map(({ shape }) => shape)).toEqual([0, 0, 1, 1]);
  // Both materials share one volume, so the masses differ as the densities do. Displacement was
  // solved for one modulus and is scaled by the inverse ratio of the moduli.
  expect(light.mass / heavy.mass).toBeCloseTo(2.7 / 7.85, 9);
  expect(light.disp / heavy.disp).toBeCloseTo(3.048, 3);
  // Stress is the same for both, and the safety factor times the stress gives back the yield
  // strength, 275 MPa for aluminium.
  expect([light.stress, light.sf * light.stress]).toEqual([heavy.stress, expect.closeTo(275)]);
  expect(light.volume / (60 * 15 * 30)).toBeCloseTo(0.5, 1);
  expect(shapes[0].solid).not.toEqual(shapes[1].solid);
});

/** The cells of a shape that have nothing below them on which the method could make them. */
function hanging(
  method: Method,
  { mesh, keep }: Pick<DesignSpace, 'mesh' | 'keep'>,
  { solid }: GenerativeShape,
): number {
  // The finder answers below zero where there is no cell; `solid` then reads undefined, which
  // counts as no support.
  const at = elementFinder(mesh);
  const reach = method === 'additive' ? [-1, 0, 1] : [0];
  let count = 0;
  eachFilledCell(mesh, (e, i, j, k) => {
    // The bottom layer rests on the floor, and preserve cells stay whatever lies below them, so
    // neither counts.
    if (k && solid[e] && !keep[e] && !reach.some(di => reach.some(dj => solid[at(i + di, j + dj, k - 1)])))
      count++;
  });
  return count;
}

test.each<Method>(['additive', 'milling', 'cutting'])(
  '%s: no cell hangs where the method cannot make it, and the load is carried',
  method => {
    const context = bracket();
    const shape = shapeFor(context, method, 0.4, { iterations: 15 });
    expect([hanging(method, context, shape), shape.ok]).toEqual([0, true]);
  },
);

test('the check is of the cut shape: a gap loses the load, and half the height bends far more', () => {
  const context = bracket();
  const where = (wanted: (i: number, k: number) => boolean) => {
    const solid = new Uint8Array(context.mesh.nel);
    eachFilledCell(context.mesh, (e, i, _, k) => (solid[e] = Number(wanted(i, k))));
    return evaluate(context, aluminum, solid);
  };
  // Cells are 2.5 mm, so `i < 12` keeps x from 0 to 30 mm while the load sits at x = 60: all of it
  // is lost.
  expect(where(i => i < 12)).toMatchObject({ ok: false, lostLoad: 1 });
  // Beam theory with shear: 500 N on 60 × 15 × 15 of aluminium sinks 0.130 mm.
  expect(where((_, k) => k < 6).maxDisp).toBeCloseTo(0.13, 2);
});

test('the mass of a light shape is that of its surface, which stays flat on the wall and the floor', () => {
  const context = bracket();
  const { crit, volume } = shapeFor(context, 'additive', 0.25, { iterations: 20 });
  const surface = keptSurface(context.mesh, crit);
  const inside = voxelize([surface], { size: 0.5 });
  // Counts the surface's inside again in 0.5 mm cells, independently of the 1.25 mm cells that
  // gave `volume`; the two may differ by 5 %.
  expect((inside.nel * cellVolume(inside)) / volume).toBeCloseTo(1, 1);
  expect([inside.x0, inside.z0]).toEqual([0, 0]);
});

test('the surface keeps out of a bolt that passes through a preserve body and misses most centres of its cells', () => {
  // Across y the bolt spans 3.9 to 8.5 and touches three rows of 2.5 mm cells, but of their
  // centres 3.75, 6.25 and 8.75 only the middle one lies inside. In z it is the same with 23.75.
  const [size, corner]: Vec3[] = [
    [25, 4.6, 4.6],
    [0, 3.9, 21.4],
  ];
  const context = bracket(500, 1728, [boxBody(size, corner)]);
  const { crit, ok } = shapeFor(context, 'unrestricted', 0.6, { iterations: 10 });
  const inside = voxelize([keptSurface(context.mesh, crit)], { size: 0.5 });
  // Distance to the nearest face of the bolt, positive inside it and negative outside.
  const depthOf = (e: number) =>
    Math.min(...centreOf(inside, e).map((at, q) => Math.min(at - corner[q], corner[q] + size[q] - at)));
  expect(ok).toBe(true);
  expect(largest(new Float64Array(inside.nel).map((_, e) => depthOf(e)))).toBeLessThan(0.1);
});

test('lighter shapes are tried only while they hold, and each material takes the lightest that does', () => {
  const settings = settingsFrom({ methods: ['unrestricted'], iterations: 12, sf: 3 });
  const { shapes, outcomes } = generate(bracket(), settings, [aluminum, materialFor('ABS')]);
  const [metal, plastic] = outcomes;
  expect(shapes.length).toBeLessThan(6);
  // The run ends with the first shape that fails even the strongest material, so the one before it
  // is the lightest that holds for aluminium. ABS reaches the factor with none and falls back to
  // the least stressed, the first.
  expect([metal.meets, metal.shape, plastic.meets, plastic.shape]).toEqual([
    true,
    shapes.length - 2,
    false,
    0,
  ]);
});

test('a stop in the first step leaves exactly that shape, cut and checked', () => {
  let stop = false;
  // The flag has to stay set: `generate` asks again before the next target, in a report without a
  // `pass`, and only a true answer there ends the run.
  const run = generate(bracket(50), settingsFrom(), [aluminum], ({ pass }) => (stop ||= pass === 8));
  expect(run).toMatchObject({
    stopped: true,
    shapes: [{ iterations: 8, ok: true }],
    outcomes: [{ target: 0.45 }],
  });
});

test.each<Method>(['unrestricted', 'additive', 'milling', 'cutting'])(
  '%s: a support that carries little is still joined to the rest',
  method => {
    // The loaded pad spans y from 8 to 20 and faces the second support, at 18 to 30. The first, at
    // -26 to -14, lies far aside and draws little of the load.
    const pads = [boxBody([8, 12, 12], [-44, -26, 0]), boxBody([8, 12, 12], [-44, 18, 0]), boxBody([8, 12, 10], [26, 8, 0])]; // biome-ignore format: a list
    const item = { id: '', name: '', faces: [] };
    const side = (body: TriMesh, x: number) => sideAt(body, 0, x);
    const run = solveGenerative({
      ...{
        type: 'generative',
        meshRes: 'coarse',
        gravity: { on: false, dir: '-Z', g: 0 },
        opts: optionsOf({}),
      },
      ...{ mat: aluminum, materials: [aluminum], enough: new Uint8Array(1) },
      gen: settingsFrom({
        preserve: ['0', '1', '2'],
        objective: 'stiff',
        massPct: 15,
        methods: [method],
        iterations: 20,
      }),
      bodies: pads.map((body, i) => ({ key: `${i}`, ...body })),
      constraints: pads.slice(0, 2).map(body => ({ ...item, type: 'fixed', tris: side(body, -44) })),
      loads: [
        {
          ...item,
          type: 'force',
          mag: 300,
          dirMode: 'vector',
          vx: 0,
          vy: 0,
          vz: -1,
          tris: side(pads[2], 34),
        },
      ],
    })!;
    // `meets` also demands that no pad is left apart, so it fails if a support stays unjoined,
    // however low the stress.
    expect([run.outcomes![0].meets, run.warnings]).toEqual([true, []]);
    const [shape] = run.shapes!;
    expect(piecesOf(keptSurface(run.mesh, shape.crit).idx)).toHaveLength(1);
    // An unrestricted shape may overhang freely, so there is nothing to count for it.
    if (method !== 'unrestricted')
      expect(hanging(method, { mesh: run.mesh, keep: run.keep! }, shape)).toBe(0);
  },
);
