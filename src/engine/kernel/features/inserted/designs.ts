// Bodies from elsewhere: out of a STEP or mesh file, or out of the timeline of another design.
import { m4Move, type Vec3 } from '../../../../base/vec';
import { hasSheets, isBuiltFlat, rememberBend } from '../../../sheetmetal/context';
import { movedBend } from '../../../sheetmetal/fold-maps';
import { hasGaps, HOW_TO_CLOSE } from '../../bodies';
import { nextBodyName, sizeOr, warn } from '../../evaluation';
import { importCache, isStep } from '../../imports';
import { detached, makerAtWork, nameOfFile, scaled, solidsOf, translated, volOf } from '../../occt';
import { isInTimeline } from '../../regenerate/halted';
import { regenerateIsolated } from '../../regenerate/regenerate';
import type { BodyRecord, FeatureRecord, KernelShape, RegenContext, RegenOptions } from '../../types';
import { feature } from '../registry';

/** With the sheet metal rules of the design that it came from. */
interface OtherDesign extends Pick<RegenOptions, 'smRules' | 'smActive'> {
  features: FeatureRecord[];
  at?: Vec3;
}

declare module '../../types' {
  interface FeatureFields {
    import: { format: string; data: string; scale?: number; at?: Vec3; source?: string };
    insertcomp: OtherDesign & { source?: string | null; parent?: string | null };
    derive: OtherDesign;
  }
}

const placed = (shape: KernelShape, at?: Vec3): KernelShape =>
  at?.some(Boolean) ? translated(shape, at) : shape;

/** What each feature that shows a file has of it. */
const held = new WeakMap<KernelShape, Map<string, KernelShape>>();

/** Each insertion of a design has faces of its own: two that share them cannot be told apart once they have moved. */
function ownOf(shape: KernelShape): KernelShape {
  const maker = makerAtWork();
  const all = held.get(shape) ?? new Map([[maker, shape]]);
  held.set(shape, all);
  const own = all.get(maker) ?? detached(shape);
  all.set(maker, own);
  return own;
}

/** The insertion of this design that shows the file first. */
const firstHolder = (shape: KernelShape): string[] =>
  [...held.get(shape)!.keys()]
    .filter(maker => maker.includes('/') && isInTimeline(maker.split('/')[0]))
    .slice(0, 1);

feature('import', (f, bodies) => {
  const loaded = importCache.get(f);
  if (!loaded) throw new Error('The imported file is still loading');
  if (!loaded.shape) throw new Error(loaded.error);
  if (loaded.lacks) warn(loaded.lacks);
  if (loaded.flaw) warn(loaded.flaw);
  const factor = sizeOr(f.scale, 1, 'scale');
  const own = ownOf(loaded.shape);
  const shape = placed(factor === 1 ? own : scaled(own, factor, [0, 0, 0]), f.at);
  nameOfFile(shape, [f.id, ...firstHolder(loaded.shape)]);
  const meshBody = !isStep(f.format);
  // A scan with holes is a solid in need of repair; an open STEP shell is a surface, however curved.
  const surface = meshBody ? !(volOf(shape) > 1e-6) : !solidsOf(shape).length;
  const body: BodyRecord = { key: f.id, name: f.name || nextBodyName(), shape, meshBody, surface };
  if (hasGaps(body))
    warn(`This mesh came with gaps, which make its volume and its cuts wrong — ${HOW_TO_CLOSE}`);
  bodies.push(body);
});

/** Its sheets come with their bends, and are laid flat with those of this design. */
function bodiesOf(f: OtherDesign & { id: string; name?: string }, ctx: RegenContext): BodyRecord[] {
  const { id, features = [], at, smRules, smActive } = f;
  const flat = isBuiltFlat(f, ctx) && hasSheets(features) ? 'all' : null;
  const design = regenerateIsolated(features, { smRules, smActive, flat });
  const keyOf = (key: string) => `${id}:${key}`;
  const way = m4Move(at ?? [0, 0, 0]);
  for (const bend of design.bends) rememberBend(ctx, f, { ...movedBend(bend, way), body: keyOf(bend.body) });
  return design.bodies.map(body => ({
    key: keyOf(body.key),
    name: body.name,
    shape: placed(body.shape, at),
    surface: body.surface,
    weld: body.weld,
    bars: body.bars,
    route: body.route,
    fastener: body.fastener,
    mesh: body.mesh || body.meshBody,
    sm: body.sm,
  }));
}

feature('insertcomp', (f, bodies, _sketches, ctx) => {
  const { id, parent = null, source = null } = f;
  ctx.comps.list.push({ id, name: f.name || 'Component', parent, transform: null, external: source });
  for (const body of bodiesOf(f, ctx)) bodies.push({ ...body, comp: id });
});

feature('derive', (f, bodies, _sketches, ctx) => {
  for (const body of bodiesOf(f, ctx))
    bodies.push({ ...body, name: f.name ? `${f.name} › ${body.name}` : body.name });
});
