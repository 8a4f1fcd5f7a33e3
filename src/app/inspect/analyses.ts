// Shows the analyses that can be kept: that of the open dialog, and those that the browser has switched on.
import { freeName } from '../../base/names';
import { near3, norm, scale, sub, type Vec3 } from '../../base/vec';
import { comb } from '../../engine/inspect/curves';
import { findEdgeAt, findPieces, missing } from '../../engine/kernel';
import { attempt, edgesOf, hashOf } from '../../engine/kernel/occt';
import type { KernelShape } from '../../engine/kernel/types';
import { toast } from '../../ui/messages';
import { lineSet } from '../../viewer/analysis/marks';
import { edgeAxis } from '../commands/kit/picks';
import { afterBodies } from '../display/bodies';
import { analysesShown, designChanged } from '../document/hooks';
import type { KeptItem } from '../document/types';
import type { SelectionItem } from '../selection/types';
import { showKind } from '../shell/bars/view-settings';
import { A } from '../state';
import { markBodies } from './shown';
import { bodiesOf } from '../selection/bodies';
import { isRolledBack } from '../selection/kept';
import { isGone } from '../selection/pieces';
import { fromStored, toStored } from '../selection/sets';
import type { AnalysisEntry, AnalysisKind, AnalysisValues, PullValues } from './state';

/** The direction from the part towards the tool, or the half of the mould. */
export function draftDir({ dir: [item], flip }: PullValues): Vec3 {
  return scale(directionOf(item) ?? [0, 0, 1], flip ? -1 : 1);
}

const pulls = new WeakMap<AnalysisValues['draft'], Vec3>();
/** Those of which the user has been told. */
const undirected = new WeakSet<AnalysisValues['draft']>();

/** That of a kept analysis goes with what was picked for it. */
function pullOf(cfg: AnalysisValues['draft']): Vec3 {
  const dir = cfg.dir.flatMap((item: KeptItem) => (item.ref ? fromStored(item).slice(0, 1) : [item]));
  const last = pulls.get(cfg);
  const isLost = !!last && dir.length < cfg.dir.length;
  if (isLost && !undirected.has(cfg) && !isRolledBack())
    toast('Draft Analysis: what gave its direction is no longer there — it stays as it was', 'err');
  if (isLost) undirected.add(cfg);
  else undirected.delete(cfg);
  const now = isLost ? last : draftDir({ ...cfg, dir });
  pulls.set(cfg, now);
  return now;
}

let drafts: AnalysisValues['draft'] | null = null;
afterBodies.push(() => {
  const last = drafts && pulls.get(drafts);
  if (drafts && last && !near3(pullOf(drafts), last, 1e-9)) SHOW.draft(drafts);
});

function directionOf(item: SelectionItem | undefined): Vec3 | undefined {
  if (item?.kind === 'axis') return A.result.axes[item.id]?.d;
  if (item?.kind !== 'edge') return item?.kind === 'face' ? item.normal : undefined;
  const line = edgeAxis(item);
  return line === 'z' ? undefined : norm(sub(line.b, line.a));
}

/** All pieces of a picked edge, on the bodies that are shown. Before it is kept, its number still holds. */
function edgesNow(item: KeptItem): { on: string; edge: KernelShape }[] {
  if (item.kind !== 'edge' || !item.body) return [];
  const bodies = (A.flatResult ?? A.result).bodies.filter(({ key }) => !A.hidden.bodies.has(key));
  if (item.ref?.w)
    return findPieces(bodies, item.body, 'edge', item.mid, item.ref).map(({ body, part }) => ({
      on: body.key,
      edge: part,
    }));
  const own = bodies.filter(({ key }) => key === item.body);
  const same = own.flatMap(body => edgesOf(body.shape)).find(edge => hashOf(edge) === item.id);
  const edge = same ?? attempt(() => findEdgeAt(own, item.mid));
  return edge ? [{ on: item.body, edge }] : [];
}

let combs: AnalysisValues['comb'][] = [];
let gone = 0;

/** A comb whose edge a change has taken away does not vanish unsaid. */
function tellGone(): void {
  // A preview that is cancelled leaves the model as it was.
  if (A.cmd?.preview) return;
  const now = combs.flatMap(({ curves }) => curves).filter(isGone).length;
  if (now > gone) toast(`Curvature comb: ${missing(now, 'edges')}`, 'err');
  gone = now;
}

function drawCombs(wanted: AnalysisValues['comb'][]): void {
  combs = wanted;
  tellGone();
  const drawn = wanted.flatMap(({ curves, density, scale: gain }) =>
    curves.flatMap(edgesNow).map(({ on, edge }) => ({ on, ...comb(edge, density, gain) })),
  );
  const lines = drawn.flatMap(({ on, teeth, envelope }) => [
    { on, mark: lineSet(teeth, '#6fd3ff', 19, false) },
    { on, mark: lineSet(envelope, '#ffb347', 19, false) },
  ]);
  markBodies('comb', lines);
}
afterBodies.push(() => drawCombs(combs));

/** In the order in which they lie over each other. */
export const SHOW: { [K in AnalysisKind]: (cfg: AnalysisValues[K]) => void } = {
  comb: cfg => drawCombs([cfg]),
  zebra: ({ style, density, bodies }) => A.viewer.setZebra({ axis: style, density, keys: bodiesOf(bodies) }),
  draft(cfg) {
    drafts = cfg;
    A.viewer.setDraftAnalysis({
      dir: pullOf(cfg),
      angle: cfg.angle,
      tol: cfg.tol,
      keys: bodiesOf(cfg.bodies),
    });
  },
  curv: ({ r, bodies }) => A.viewer.setCurvature({ mode: 'map', r, keys: bodiesOf(bodies) }),
  minrad: ({ r, bodies }) => A.viewer.setCurvature({ mode: 'minrad', r, keys: bodiesOf(bodies) }),
  env: ({ bodies }) => A.viewer.setCurvature({ mode: 'env', keys: bodiesOf(bodies) }),
};

const LAYERS: AnalysisKind[][] = [['zebra'], ['draft'], ['curv', 'minrad', 'env']];

export function applyAnalyses(): void {
  if (!A.viewer) return;
  const on = A.analyses.filter(entry => entry.on && A.vis.analysis);
  A.viewer.setZebra(null);
  A.viewer.setDraftAnalysis(null);
  drafts = null;
  A.viewer.setCurvature(null);
  for (const kinds of LAYERS) {
    const last = on.findLast(entry => kinds.includes(entry.kind));
    if (last) (SHOW[last.kind] as (cfg: AnalysisEntry['cfg']) => void)(last.cfg);
  }
  drawCombs(on.flatMap(entry => (entry.kind === 'comb' ? [entry.cfg] : [])));
}

const STEMS: Record<AnalysisKind, string> = {
  comb: 'Curvature Comb',
  zebra: 'Zebra',
  curv: 'Curvature Map',
  env: 'Environment Map',
  minrad: 'Minimum Radius',
  draft: 'Draft Analysis',
};

export function keepAnalysis<K extends AnalysisKind>(kind: K, values: AnalysisValues[K]): void {
  const name = freeName(
    STEMS[kind],
    A.analyses.filter(entry => entry.kind === kind),
  );
  const curves = 'curves' in values && { curves: values.curves.map(toStored) };
  const dir = 'dir' in values && { dir: values.dir.map(toStored) };
  showKind('analysis');
  A.analyses.push({ kind, name, on: true, cfg: { ...values, ...curves, ...dir } } as AnalysisEntry);
}

designChanged.push(applyAnalyses);
analysesShown.push(applyAnalyses);
