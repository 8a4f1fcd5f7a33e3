// On which side of open lines a wall stands, and from which end of them a row begins, depends on the way that they run, and
// that on the line that was drawn first. When this one is drawn anew, the others would run the other way, without a word.
import { dist } from '../../../base/vec2';
import { openSegment, reverseSegment } from '../../sketchcore/segments';
import type { SketchChain, SketchEntity } from '../../sketchcore/types';
import { evaluation, keepInRecord } from '../evaluation';
import type { BuiltSketch } from '../types';
import { isSpaceChain, type PickedChain, pickChain } from './chains';

declare module '../types' {
  interface FeatureBase {
    /** By sketch: its lines as they were passed at the last build, "+" for the way in which each was drawn. */
    ways?: Record<string, string[]>;
  }
}

/** The chains, each running as most of its lines did at the last build. */
export function runningAsBefore(
  { feature: { id, entities } }: BuiltSketch,
  chains: readonly SketchChain[],
): SketchChain[] {
  const current = evaluation.CUR;
  const before = new Set(current?.f.ways?.[id]);
  const now = chains.map(chain => {
    const turned = chain.closed ? chain : reversed(chain);
    const kept = ({ segs }: SketchChain) => waysOf(segs, entities).filter(way => before.has(way)).length;
    return kept(turned) > kept(chain) ? turned : chain;
  });
  const ways = now.flatMap(({ closed, segs }) => (closed || segs.length < 2 ? [] : waysOf(segs, entities)));
  const others = (current?.now?.ways ?? current?.f.ways) as Record<string, string[]> | undefined;
  if (current && ways.length) keepInRecord(current.f, { ways: { ...others, [id]: ways } });
  return now;
}

export function pickRunning(sketch: BuiltSketch, entity?: string | null): PickedChain {
  const picked = pickChain(sketch, entity);
  return isSpaceChain(picked) ? picked : runningAsBefore(sketch, [picked])[0];
}

const waysOf = (segs: SketchChain['segs'], entities: readonly SketchEntity[]): string[] =>
  segs.flatMap(({ id, p0, p1 }) => {
    const entity = entities.find(one => one.id === id);
    const drawn = entity && openSegment(entity);
    return drawn ? `${id}${dist(drawn.p0, p0) <= dist(drawn.p0, p1) ? '+' : '-'}` : [];
  });

const reversed = (chain: SketchChain): SketchChain => ({
  ...chain,
  segs: chain.segs.map(reverseSegment).reverse(),
  pts: chain.pts.toReversed(),
  ids: chain.ids.toReversed(),
});
