// Toolpaths are made when they are needed, and again whenever something that they were made from has changed.
import { modelSettled } from '../../app/document/background';
import { drawBrowser } from '../../app/document/hooks';
import { runJob } from '../../app/jobs';
import { faceItemAtPoint } from '../../app/selection/items';
import { A } from '../../app/state';
import { Queue } from '../../base/queue';
import { camBody } from '../../engine/cam/bodies';
import { makeContext, ofSetup } from '../../engine/cam/context';
import { generate } from '../../engine/cam/generate';
import { toolpaths } from '../../engine/cam/toolpaths.job';
import { toolOf } from '../../engine/cam/tools';
import type { CamFace, CamOperation, CamSetup, FacePick, MachiningContext } from '../../engine/cam/types';
import { sketchChains, toWorld } from '../../engine/kernel';
import { facesOf, hashOf } from '../../engine/kernel/occt';
import { camTools } from './library';

export const visibleBodies = () => A.viewer.bodies.filter(({ visible }) => visible);

export const camCtx = (setup: CamSetup): MachiningContext =>
  makeContext(setup, ofSetup(setup, visibleBodies()).map(camBody), camTools());

/** Nothing when the face is no longer there. */
export const pickedFace = ({ body, point }: FacePick) =>
  faceItemAtPoint(
    point,
    visibleBodies().filter(({ key }) => key === body),
  );

function facesFor(op: CamOperation): CamFace[] {
  return (op.faceSel ?? []).flatMap(pick => {
    const item = pickedFace(pick);
    const body = item && visibleBodies().find(({ key }) => key === pick.body);
    if (!item || !body) return [];
    const { faces } = camBody(body);
    if (body.shape.faceted) return faces.filter(({ box }) => Math.abs(box.max[2] - pick.point[2]) < 0.01);
    const index = facesOf(body.shape).findIndex(face => hashOf(face) === item.faceId);
    return faces.filter(face => face.index === index);
  });
}

function curvesFor({ type, sketch: id }: CamOperation) {
  const sketches = Object.values(A.result.sketches);
  const sketch = type === 'project' && (sketches.find(({ feature }) => feature.id === id) ?? sketches[0]);
  if (!sketch) return [];
  return sketchChains(sketch).map(({ pts, closed }) =>
    (closed ? [...pts, pts[0]] : pts).map(p => toWorld(sketch.plane, p)),
  );
}

const basisOf = (op: CamOperation, { bodies, stock, tools }: MachiningContext) =>
  JSON.stringify([bodies.map(({ signature }) => signature), stock, toolOf(op, tools), curvesFor(op)]);

export const isStale = (op: CamOperation, ctx: MachiningContext): boolean =>
  !!op.dirty || op.basis !== basisOf(op, ctx);

const prepared = (op: CamOperation, ctx: MachiningContext): CamOperation => ({
  ...op,
  faces: facesFor(op),
  sketchCurves: curvesFor(op),
  toolpath: null,
  basis: basisOf(op, ctx),
});

function keep(
  op: CamOperation,
  { toolpath, error }: Pick<CamOperation, 'toolpath' | 'error'>,
  basis?: string,
): void {
  Object.assign(op, { toolpath, error, basis, dirty: false });
}

/** At once, for scripts. */
export function ensureGenerated(setup: CamSetup, ops: CamOperation[]): void {
  const ctx = camCtx(setup);
  for (const op of ops.filter(one => !one.suppressed && isStale(one, ctx))) {
    const made = generate(prepared(op, ctx), ctx);
    keep(op, made, made.basis);
  }
}

/** How often each operation was edited: what a worker made from an earlier state is thrown away. */
const editions = new WeakMap<CamOperation, number>();

export function invalidate(ops: CamOperation[]): void {
  for (const op of ops) {
    op.dirty = true;
    editions.set(op, (editions.get(op) ?? 0) + 1);
  }
}

const requests = new Queue();

/** In a worker, one request after the other. False when it was stopped; else all of them are up to date. */
export function generated(setup: CamSetup, ops: CamOperation[]): Promise<boolean> {
  return requests.add(() => catchUp(setup, ops));
}

async function catchUp(setup: CamSetup, ops: CamOperation[]): Promise<boolean> {
  for (;;) {
    await modelSettled();
    if (!A.cam.setups.includes(setup)) return false;
    const ctx = camCtx(setup);
    const stale = ops.filter(op => !op.suppressed && isStale(op, ctx));
    if (!stale.length) return true;
    const [sent, before] = [stale.map(op => prepared(op, ctx)), stale.map(op => editions.get(op))];
    const input = { setup: { ...setup, ops: sent }, bodies: ctx.bodies, tools: ctx.tools };
    const results = await runJob(toolpaths, input, { label: 'Generating toolpaths' });
    if (!results) return false;
    stale.forEach((op, i) => {
      if (editions.get(op) === before[i]) keep(op, results[i], sent[i].basis);
    });
    drawBrowser();
  }
}
