// Every feature of a design with sheets passes through here. Where its picks were made, what it does is
// noted; where the bends lie otherwise (in the flat pattern, at Unfold and Refold), it is carried over.
import { evaluation } from '../../kernel/evaluation';
import { facesOf, solidsOf, volOf } from '../../kernel/occt';
import { runFeature } from '../../kernel/regenerate/run-feature';
import type { BodyRecord, BuiltSketch, FeatureRecord, KernelShape, RegenContext } from '../../kernel/types';
import { carryCuts } from './carry-cuts';
import { hingesOf, movedBend } from '../fold-maps';
import { mapFeatureGeometry } from './map-feature';
import { removedBy } from './removed';
import type { BendRecord, Step } from '../types';
import { sayUnlike } from './unlike';

type Sketches = Record<string, BuiltSketch>;

/** These make their bends again from those that they made at first. */
const bendsASheet = (f: FeatureRecord): boolean =>
  f.type === 'hem' || f.type === 'bend' || (f.type === 'flange' && !f.sketch);
const turnsTheBends = (f: FeatureRecord): boolean => f.type === 'unfold' || f.type === 'refold';

export function runWithSheets(f: FeatureRecord, bodies: BodyRecord[], sketches: Sketches, ctx: RegenContext) {
  const { source } = ctx.sm;
  if (turnsTheBends(f)) {
    if (!source) runFeature(f, bodies, sketches, ctx);
  } else if (source?.[f.id]) carry(f, source[f.id], bodies, sketches, ctx);
  else if (!source && (bendsASheet(f) || bodies.some(body => body.sm))) note(f, bodies, sketches, ctx);
  else runFeature(f, bodies, sketches, ctx);
}

const copies = (bodies: BodyRecord[]) => bodies.map(body => ({ ...body }));

function note(f: FeatureRecord, bodies: BodyRecord[], sketches: Sketches, ctx: RegenContext): void {
  const { sm } = ctx;
  const folded = sm.bends;
  const lay = sm.open?.lay ?? folded;
  const before = copies(bodies);
  let failure: unknown;
  sm.bends = lay;
  try {
    runFeature(f, bodies, sketches, ctx);
  } catch (error) {
    failure = error;
  }
  sm.bends = followingBodies(sm.bends, before, bodies);
  const made = sm.bends.slice(lay.length);
  const moves = evaluation.CUR?.remap ?? [];
  const outcome = { failure, warned: !!evaluation.CUR?.warn };
  const step = { lay, made, before, after: copies(bodies), moves, plane: sketches[f.id]?.plane, ...outcome };
  sm.steps = { ...sm.steps, [f.id]: step };
  if (sm.open) {
    sm.open = { ...sm.open, lay: sm.bends };
    sm.bends = [...folded, ...made];
  }
  if (failure) throw failure;
}

/** True for what only made or changed other bodies, such as a screw in a hole of the sheet. */
export function isBesideSheets(step?: Step): boolean {
  if (!step || step.failure) return false;
  const changed = step.after.filter(
    ({ key, shape }) => step.before.find(body => body.key === key)?.shape !== shape,
  );
  return changed.length > 0 && !changed.some(body => body.sm);
}

function carry(f: FeatureRecord, step: Step, bodies: BodyRecord[], sketches: Sketches, ctx: RegenContext) {
  if (step.failure) throw step.failure;
  if (bendsASheet(f)) return runFeature(f, bodies, sketches, ctx);
  const hinges = hingesOf(step.lay, ctx.sm.bends);
  const removed = hinges.some(({ from, to }) => from.flat !== to.flat) && removedBy(step);
  if (removed) return carryCuts(removed, bodies, hinges);
  const before = copies(bodies);
  byPoint(() => runFeature(mapFeatureGeometry(f, step, hinges), bodies, sketches, ctx));
  ctx.sm.bends = followingBodies(ctx.sm.bends, before, bodies);
  compareSheets(step, before, bodies);
}

/** A sheet that was left alone at first is left alone here; else it gains or loses as much. */
function compareSheets(step: Step, before: BodyRecord[], after: BodyRecord[]): void {
  const shapeIn = (list: BodyRecord[], { key }: BodyRecord) => list.find(body => body.key === key)?.shape;
  for (const body of after) {
    const [was, first, then] = [before, step.before, step.after].map(list => shapeIn(list, body));
    if (!body.sm || !was || !first || !then) continue;
    if (first === then || hasSameFaces(first, then)) body.shape = was;
    else {
      const [more, wanted] = [
        [was, body.shape],
        [first, then],
      ].map(grown);
      sayUnlike(more.volume, wanted.volume);
      // Copies that stand apart may lie in each other once they are flat.
      if (more.pieces !== wanted.pieces) sayUnlike(0, 1);
    }
  }
}

const grown = ([from, to]: KernelShape[]) => ({
  volume: volOf(to) - volOf(from),
  pieces: solidsOf(to).length - solidsOf(from).length,
});

const hasSameFaces = (a: KernelShape, b: KernelShape): boolean => {
  const faces = new Set(facesOf(a));
  return facesOf(b).length === faces.size && facesOf(b).every(face => faces.has(face));
};

/** The picks were carried over already: here they go by their place, not by the names of the folded model. */
function byPoint(work: () => void): void {
  const current = evaluation.CUR;
  const f = current?.f;
  if (current) current.f = { ...current.f, refs: undefined };
  try {
    work();
  } finally {
    if (current && f) current.f = f;
  }
}

/** The bends of a sheet that was moved go with it, and into the body that takes it in. */
const followingBodies = (bends: BendRecord[], before: BodyRecord[], after: BodyRecord[]): BendRecord[] =>
  bends.map(bend => {
    const [was, is] = [before, after].map(bodies => bodies.find(body => body.key === bend.body));
    const taker = was && !is && after.find(({ took }) => took?.includes(bend.body));
    if (taker) return { ...bend, body: taker.key };
    const move = is?.shape.__knXf;
    return was && is?.shape !== was.shape && move?.src === was.shape ? movedBend(bend, move.m) : bend;
  });
