/*
 * Times the solvers for stress, heat and drops, the cutting of a body into cells, and whole
 * studies. The solver test works on meshes made directly as blocks, with loads and supports picked
 * by position. Its first block is also written out for CalculiX, so that both solve the same cells
 * under the same load. The study tests start from triangles instead and go through solveStudy as
 * one call. The wanted times stand in the labels and are not checked.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'vitest';
import {
  materialFor,
  soupOf,
  solveDrop,
  solveStatic,
  solveThermal,
  type VoxelMesh,
  voxelize,
} from '../../src/engine/fem';
import {
  arc,
  block,
  boxBody,
  dofsAt,
  endLoad,
  nodesAt,
  pipeBody,
  prismBody,
  sideAt,
} from '../../src/engine/fem/samples.test-kit';
import { solveStudy } from '../../src/engine/fem/study/solve-study.job';
import { optionsOf } from '../../src/engine/fem/study/types';
import { ms, report, timeOf } from '../measure';

const steel = materialFor('Steel');
/**
 * The block is held at x = 0 and pulled down along z by 1000 in all at x = 100. Both are worked
 * out before the clock starts, so the time is that of the solver alone.
 */
const bend = (mesh: VoxelMesh) => {
  const [fixed, F] = [dofsAt(mesh, 0, 0), endLoad(mesh, 100, 2, -1000)];
  return timeOf(() => solveStatic(mesh, steel, fixed, F));
};

/** The same block in CalculiX with its iterative solver; null where that is not installed. */
function reference(mesh: VoxelMesh): number | null {
  // CalculiX counts from 1 and the mesh from 0, hence the + 1 here and wherever a node is named.
  // An array in the template is joined by commas, so node 0 at the origin becomes
  // 1,0.00000000,0.00000000,0.00000000.
  const rows = (count: number, row: (i: number) => unknown) =>
    Array.from({ length: count }, (_, i) => `${i + 1},${row(i)}`);
  // The load is shared equally among the end nodes: 36 by 18 cells have 37 × 19 = 703 of them, so
  // each gets about -1.42.
  const loaded = nodesAt(mesh, 0, 100);
  const deck = [
    '*NODE',
    ...rows(mesh.nnode, n => [...mesh.nodes.subarray(3 * n, 3 * n + 3)].map(at => at.toFixed(8))),
    '*ELEMENT,TYPE=C3D8,ELSET=ALL',
    ...rows(mesh.nel, e => mesh.elems.slice(8 * e, 8 * e + 8).map(n => n + 1)),
    '*MATERIAL,NAME=STEEL\n*ELASTIC\n210000,0.3\n*SOLID SECTION,ELSET=ALL,MATERIAL=STEEL\n*BOUNDARY',
    ...nodesAt(mesh, 0, 0).map(n => `${n + 1},1,3`),
    '*STEP\n*STATIC,SOLVER=ITERATIVE CHOLESKY\n*CLOAD',
    ...loaded.map(n => `${n + 1},3,${(-1000 / loaded.length).toFixed(8)}`),
    '*END STEP\n',
  ];
  const cwd = mkdtempSync(join(tmpdir(), 'kelderon-ccx-'));
  writeFileSync(join(cwd, 'block.inp'), deck.join('\n'));
  let ran = false;
  // A program that is not there leaves status at null, and a failed run gives another number than
  // 0. Both count as not run, so their time is thrown away.
  const time = timeOf(() => (ran = spawnSync('ccx', ['block'], { cwd, stdio: 'ignore' }).status === 0));
  // The folder goes whether the solver ran or not; the result files are not read, just the time is
  // used.
  rmSync(cwd, { recursive: true });
  return ran ? time : null;
}

test('solvers', () => {
  // 72 × 36 × 18 is 46,656, and the cells are cubes of 100 / 72, about 1.39. The larger block
  // below keeps the same proportions.
  const mesh = block([100, 50, 25], [72, 36, 18]);
  const [own, other] = [bend(mesh), reference(mesh)];
  report(
    '46,656 cells (wanted: 1 s, 0.1 x ccx)',
    ms(own),
    other ? `${(own / other).toFixed(3)} x ccx` : 'no ccx',
  );
  report('592,704 cells (wanted: 15 s)', ms(bend(block([100, 50, 25], [168, 84, 42]))));

  const pipe = pipeBody(10, 20, 40, 25_000);
  report(
    '200,000 triangles into 600,000 cells (wanted: 500 ms)',
    ms(timeOf(() => voxelize([pipe], { maxCells: 600_000 }))),
  );

  const sink = block([100, 50, 25], [96, 48, 24]);
  // Nodes away from the face at z = 25 keep a conductance of 0 and pass no heat to the air.
  const air = new Float64Array(sink.nnode);
  for (const node of nodesAt(sink, 2, 25)) air[node] = 2.5e-5;
  const base = nodesAt(sink, 0, 0).map((node): [number, number] => [node, 100]);
  // A node loses its conductance times its own temperature through diag and gains 20 times the
  // conductance through rhs, so the flow stops at 20, the temperature of the air. The face at x =
  // 0 is held at 100.
  const conv = { diag: air, rhs: air.map(conductance => 20 * conductance) };
  report(
    'heat in 110,592 cells (wanted: 2 s)',
    ms(timeOf(() => solveThermal(sink, 0.167, base, new Float64Array(sink.nnode), conv))),
  );
  report(
    'drop of 44,800 cells (wanted: 20 s)',
    ms(timeOf(() => solveDrop(block([10, 10, 100], [16, 16, 175]), steel))),
  );
});

test.each([
  ['medium', 1],
  ['fine', 2],
] as const)('a whole static study, %s', (meshRes, wanted) => {
  const body = boxBody([100, 50, 25]);
  // A triangle takes 9 numbers in the soup, so 18 are the two triangles of one side of the box.
  // Offset 0 gives the first side, which is held, and offset 18 the second, which is loaded.
  const [held, loaded] = [0, 18].map(at => ({
    id: '',
    name: '',
    faces: [],
    tris: soupOf(body).subarray(at, at + 18),
  }));
  const time = timeOf(() =>
    solveStudy({
      ...{ type: 'static', meshRes, mat: steel, opts: optionsOf({}), gravity: { on: true, dir: '-Z', g: 0 } },
      bodies: [{ key: '', ...body }],
      constraints: [{ ...held, type: 'fixed' }],
      loads: [{ ...loaded, type: 'force', mag: 1000 }],
    }),
  );
  report(`a ${meshRes} study (wanted: ${wanted} s)`, ms(time));
});

test('a second look', () => {
  const ring = arc([75, 24], 6.5);
  // A strip of 150 by 48, 6 thick, with a hole of radius 6.5 in the middle.
  const body = prismBody([[[0, 0], [150, 0], [150, 48], [0, 48]], ring], 6); // biome-ignore format: corners
  const face = (x: number) => ({ id: '', name: '', faces: [], tris: sideAt(body, 0, x) });
  const time = timeOf(() =>
    solveStudy({
      ...{ type: 'static', meshRes: 'medium', mat: steel, opts: optionsOf({}) },
      ...{ gravity: { on: false, dir: '-Z', g: 0 }, bodies: [{ key: '', ...body }] },
      constraints: [{ ...face(0), type: 'fixed' }],
      loads: [{ ...face(150), type: 'force', mag: 12_000, flip: true }],
    }),
  );
  report('a strip with a hole, looked at twice (wanted: 500 ms)', ms(time));
});
