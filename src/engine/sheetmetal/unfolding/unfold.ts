// Unfold builds the design so far once more with bends flat. Refold goes back to the design before the
// Unfold and carries the features since over to it.
import { evaluation, warn } from '../../kernel/evaluation';
import { attempt } from '../../kernel/occt';
import { haltText } from '../../kernel/regenerate/halted';
import type { BodyRecord, BuiltSketch, RegenContext } from '../../kernel/types';
import { tellsWhatItLiesIn } from './lies-in';
import type { Named, UnfoldFields } from '../records';
import { runWithSheets } from './steps';
import { emptySheetMetal, type FlatSet, type Stage } from '../types';
import { UNLIKE } from './unlike';

type Sketches = Record<string, BuiltSketch>;

export function unfold(f: Named & UnfoldFields, bodies: BodyRecord[], sketches: Sketches, ctx: RegenContext) {
  const { sm } = ctx;
  const earlier = sm.unfolded instanceof Set ? sm.unfolded : [];
  const flat = f.all ? 'all' : new Set([...earlier, ...(f.bends ?? [])]);
  const count = positionOf(f, ctx);
  const key = flat === 'all' ? flat : JSON.stringify([...flat].sort());
  const developed = carriedOn(sm.developed[key] ?? beginning(ctx), count, flat, ctx);
  const folded = sm.open?.folded ?? stageOf(count, bodies, sketches, ctx);
  const flattens = (body: BodyRecord) => flat === 'all' || flat.has(body.key);
  if (!developed.sm.bends.some(bend => bend.flat) && !bodies.some(body => body.sm && flattens(body)))
    warn('There is no bend to unfold — pick the round face of one');
  sm.developed = { ...sm.developed, [key]: developed };
  sm.open = { folded, lay: developed.sm.bends };
  sm.unfolded = flat;
  adopt(developed, bodies, 'flat');
}

export function refold(f: Named, bodies: BodyRecord[], ctx: RegenContext): void {
  const { sm } = ctx;
  if (!sm.open) {
    warn('Nothing is unfolded');
    return;
  }
  const folded = carriedOn(sm.open.folded, positionOf(f, ctx), null, ctx);
  sm.bends = folded.sm.bends;
  sm.open = undefined;
  sm.unfolded = null;
  adopt(folded, bodies, 'folded');
}

const positionOf = (f: Named, ctx: RegenContext) =>
  Math.max(
    0,
    ctx.features.findIndex(one => one.id === f.id),
  );

function adopt(stage: Stage, bodies: BodyRecord[], how: string): void {
  bodies.splice(0, bodies.length, ...stage.bodies.map(body => ({ ...body })));
  evaluation.bodyCounter = Math.max(evaluation.bodyCounter, stage.bodyCounter);
  if (stage.dropped.length) warn(`Left out of the ${how} sheet: ${stage.dropped.join(', ')}`);
  if (stage.overlapping.length)
    warn(
      `Lies in the rest of the ${how} sheet, which cannot be made like that: ${stage.overlapping.join(', ')}`,
    );
  if (stage.unlike.length) warn(`Cut otherwise in the ${how} sheet: ${stage.unlike.join(', ')}`);
}

function beginning({ smOpts }: RegenContext): Stage {
  const sm = emptySheetMetal(smOpts.smRules, smOpts.smActive);
  const tables = { sketches: {}, planes: {}, axes: {}, points: {}, comps: { list: [], active: null } };
  return { ...tables, count: 0, bodies: [], sm, bodyCounter: 0, dropped: [], unlike: [], overlapping: [] };
}

type Said = Pick<Stage, 'dropped' | 'unlike' | 'overlapping'>;

/** A copy that later features leave alone. */
const stageOf = (
  count: number,
  bodies: BodyRecord[],
  sketches: Sketches,
  { planes, axes, points, comps, sm }: Pick<Stage, 'planes' | 'axes' | 'points' | 'comps' | 'sm'>,
  { dropped, unlike, overlapping }: Said = { dropped: [], unlike: [], overlapping: [] },
): Stage => ({
  count,
  bodies: bodies.map(body => ({ ...body })),
  sketches: { ...sketches },
  planes: { ...planes },
  axes: { ...axes },
  points: { ...points },
  comps: { list: comps.list.map(comp => ({ ...comp })), active: comps.active },
  sm: { rules: sm.rules, active: sm.active, bends: sm.bends },
  bodyCounter: evaluation.bodyCounter,
  dropped: [...dropped],
  unlike: [...unlike],
  overlapping: [...overlapping],
});

/** A stage with the features up to `count` carried over to it. */
function carriedOn(from: Stage, count: number, flat: FlatSet, running: RegenContext): Stage {
  const { CUR, bodyCounter, defer } = evaluation;
  const { steps } = running.sm;
  const stage = stageOf(count, from.bodies, from.sketches, from, from);
  const { bodies, sketches, planes, axes, points, comps, dropped, unlike, overlapping } = stage;
  const sm = { ...emptySheetMetal(), ...stage.sm, source: steps };
  const ctx: RegenContext = { ...running, planes, axes, points, comps, sm, flat };
  evaluation.bodyCounter = from.bodyCounter;
  evaluation.defer = false;
  try {
    for (const f of running.features
      .slice(from.count, count)
      .filter(one => !one.suppressed && !haltText(one))) {
      const step = steps[f.id];
      evaluation.CUR = { ...CUR, f, refs: {}, remap: [], warn: undefined };
      const ran = attempt(() => {
        runWithSheets(f, bodies, sketches, ctx);
        return true;
      });
      // A cut that now misses the sheet only warns.
      const texts = evaluation.CUR.warn ?? [];
      const said = texts.filter(text => text !== UNLIKE && !tellsWhatItLiesIn(text));
      const holds = ran && (step?.warned || !said.length);
      if (!step || step.failure) continue;
      if (!holds) dropped.push(f.name ?? f.type);
      else if (texts.includes(UNLIKE)) unlike.push(f.name ?? f.type);
      else if (texts.some(tellsWhatItLiesIn)) overlapping.push(f.name ?? f.type);
    }
    return stageOf(count, bodies, sketches, ctx, stage);
  } finally {
    Object.assign(evaluation, { CUR, bodyCounter, defer });
  }
}
