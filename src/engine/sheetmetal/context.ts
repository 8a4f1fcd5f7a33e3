// What a sheet metal feature asks of the running regeneration, and what it leaves there.
import type { Mat4, Vec3 } from '../../base/vec';
import { atLeast, sizeOr } from '../kernel/evaluation';
import type { BodyRecord, FeatureRecord, KernelShape, RegenContext } from '../kernel/types';
import type { Ruled } from './records';
import { DEFAULT_RULE, ruleNamed, type SheetMetalRule } from './rules';
import type { BendLine, BendRecord } from './types';
import { inFrame, movedBend, scaledBend, zoneEnds } from './fold-maps';

const SHEET_TYPES = new Set(['flange', 'contourflange', 'loftedflange', 'hem', 'bend', 'converttosm']);

/** Also in designs that were inserted. */
export const hasSheets = (features: readonly { type: string; features?: FeatureRecord[] }[]): boolean =>
  features.some(f => SHEET_TYPES.has(f.type) || hasSheets(f.features ?? []));

export const ruleOf = (f: Ruled, { sm }: RegenContext): SheetMetalRule => ({
  ...ruleNamed(sm.rules, f.rule, sm.active),
  ...f.ruleOverride,
});

export const isBuiltFlat = (f: { id: string }, { flat }: RegenContext): boolean =>
  flat === 'all' || !!flat?.has(f.id);

/** The inner radius of a feature's bends. */
export const radiusOf = (f: { radius?: number }, rule: SheetMetalRule): number =>
  atLeast(0.01, sizeOr(f.radius, rule.radius, 'bend radius'), 'bend radius');

export function thicknessOf(f: { thickness?: number }, rule: SheetMetalRule): number {
  const t = sizeOr(f.thickness, rule.thickness, 'thickness');
  if (!(t > 0)) throw new Error('The thickness must be more than 0');
  return t;
}

export const markerOf = (t: number, ctx: RegenContext, rule?: string | null): BodyRecord['sm'] => ({
  t,
  rule: rule || ctx.sm.active || DEFAULT_RULE,
});

export function rememberBend(
  { sm }: RegenContext,
  { id, name }: Pick<FeatureRecord, 'id' | 'name'>,
  bend: Omit<BendRecord, 'id' | 'name'>,
): void {
  sm.bends = [...sm.bends, { ...bend, id, name }];
}

/** A copy of a sheet has the bends of its source, also one that is a part of the same body. */
export function copyBends({ sm }: RegenContext, from: string, to: string, ...places: Mat4[]): void {
  const own = sm.bends.filter(({ body }) => body === from);
  if (!own.length) return;
  const known = new Set(sm.bends.filter(({ body }) => body === to).map(placeKey));
  const copies = places.flatMap(m => own.map(bend => ({ ...movedBend(bend, m), body: to })));
  // Where a sheet is mirrored onto itself, its bends are there already.
  const isNew = (bend: BendRecord) => known.size < known.add(placeKey(bend)).size;
  sm.bends = [...sm.bends, ...copies.filter(isNew)];
}

const placeKey = (bend: BendRecord): string =>
  [inFrame(bend, [bend.xc + bend.BA / 2, 0, (bend.a + bend.b) / 2]), bend.n, bend.w]
    .flat()
    .map(v => Math.round(1e3 * v) + 0)
    .join();

/** A body as it was where the feature was made first. Once its bends lie otherwise, its middle is elsewhere. */
export const asAtFirst = (f: { id: string }, { key, shape }: BodyRecord, ctx: RegenContext): KernelShape =>
  madeAtFirst(f, ctx)?.before.find(body => body.key === key)?.shape ?? shape;

/** A sheet that was scaled is as much thicker, and so are its bends larger. */
export function scaleSheet({ sm }: RegenContext, body: BodyRecord, factor: number, centre: Vec3): void {
  if (!body.sm) return;
  body.sm = { ...body.sm, t: body.sm.t * factor };
  sm.bends = sm.bends.map(bend => (bend.body === body.key ? scaledBend(bend, factor, centre) : bend));
}

/** The bends that a feature made where its picks were made; undefined while it is being made there. */
export const madeAtFirst = (f: { id: string }, { sm }: RegenContext) => sm.source?.[f.id];

export const bendLines = (bends: BendRecord[]): BendLine[] =>
  bends
    .filter(bend => bend.flat && bend.BA > 0)
    .map(bend => {
      const at = (s: number) => inFrame(bend, [bend.xc + bend.BA / 2, 0, s]);
      const [a, b] = zoneEnds(bend);
      return { id: bend.id, body: bend.body, a: at(a), b: at(b), n: bend.n };
    });
