// The mesh work that can take long, as plain data: the page hands it to a worker.
import { decimate } from './decimate';
import type { TriMesh } from './mesh';
import { remesh } from './remesh';
import { repairTriangles } from './repair';
import { smooth } from './smooth';

export type MeshTask =
  | { kind: 'reduce'; target: number; preserveBoundary: boolean }
  | { kind: 'smooth'; iterations: number; factor: number; preserveBoundary: boolean }
  | { kind: 'remesh'; length: number; iterations: number }
  | { kind: 'repair'; type: string };

/** `progress` is told the share of the work that is done, where that is known. */
export function runMeshTask(
  { mesh, task }: { mesh: TriMesh; task: MeshTask },
  progress?: (done: number) => void,
): TriMesh {
  const { pos, idx } = mesh;
  switch (task.kind) {
    case 'reduce':
      return decimate(pos, idx, task.target, { preserveBoundary: task.preserveBoundary, progress });
    case 'smooth':
      return smooth(pos, idx, task.iterations, task.factor, task.preserveBoundary);
    case 'remesh':
      return remesh(pos, idx, task.length, task.iterations);
    case 'repair':
      return repairTriangles(mesh, task.type);
  }
}
