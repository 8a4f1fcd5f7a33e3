// Mesh work that takes long. Where the page asks for it, regeneration stops at such work, the page
// does it in a worker and hands in the mesh, and the next regeneration goes on from there.
import { type MeshTask, runMeshTask, type TriMesh, triangleCount } from '../meshops';
import { evaluation } from './evaluation';
import { shapeFromTriangles } from './occt';
import type { KernelShape, MeshWork } from './types';

/** Fewer triangles are done before a worker has started. */
const LONG_FROM = 20_000;
/** Results for one shape: the committed one outlives a few previews. */
const KEPT = 3;

type Work = Omit<MeshWork, 'id'>;

export class Deferred {
  constructor(readonly work: Work) {}
}

let done = new WeakMap<KernelShape, Map<string, KernelShape | Error>>();

export function forgetMeshWork(): void {
  done = new WeakMap();
}

function remember({ shape, task }: Work, outcome: KernelShape | Error): void {
  const known = [...(done.get(shape) ?? [])].slice(1 - KEPT);
  done.set(shape, new Map(known).set(JSON.stringify(task), outcome));
}

export const meshWorkDone = (work: Work, { pos, idx }: TriMesh): void =>
  remember(work, shapeFromTriangles(pos, idx));

/** The feature fails with this text, once: evaluated anew, it tries again. */
export const meshWorkFailed = (work: Work, text: string): void => remember(work, new Error(text));

/** What a task makes of `mesh`, the triangles of `shape`. */
export function worked(shape: KernelShape, mesh: TriMesh, task: MeshTask): KernelShape {
  const work = { shape, mesh, task };
  const outcome = () => done.get(shape)?.get(JSON.stringify(task));
  if (!outcome()) {
    const growth = task.kind === 'remesh' ? 4 ** task.iterations : 1;
    if (evaluation.defer && growth * triangleCount(mesh) >= LONG_FROM) throw new Deferred(work);
    meshWorkDone(work, runMeshTask(work));
  }
  const result = outcome()!;
  if (!(result instanceof Error)) return result;
  done.get(shape)!.delete(JSON.stringify(task));
  throw result;
}
