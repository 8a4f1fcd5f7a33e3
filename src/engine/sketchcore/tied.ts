// What hangs together in a sketch: curves that constraints tie to each other, directly or through others.
import { addTo } from '../../base/maps';
import type { SketchConstraint, SketchEntity } from './types';

export interface TiedPart {
  /** What may move, in the order of the sketch. */
  ents: SketchEntity[];
  /** All constraints on it. */
  cons: SketchConstraint[];
  /** What stays where it is, but has a say: projected curves, and those that texts run along. */
  anchors: SketchEntity[];
}

/** The part of a sketch that some curves belong to, with the texts that run along it. */
export function tiedTo(of: string[], ents: SketchEntity[], cons: SketchConstraint[]): TiedPart {
  const byId = new Map(ents.map(e => [e.id, e]));
  const ties = new Map<string, SketchConstraint[]>();
  for (const c of cons) if (!c.off) for (const { e } of c.refs) addTo(ties, e, c);
  const along = new Map<string, string[]>();
  for (const e of ents) if (e.t === 'text' && e.path) addTo(along, e.path, e.id);

  const reached = new Set(of);
  for (const one of reached) {
    const e = byId.get(one);
    if (!e || e.proj) continue;
    for (const { refs } of ties.get(one) ?? []) for (const ref of refs) reached.add(ref.e);
    for (const text of along.get(one) ?? []) reached.add(text);
  }
  const moving = ents.filter(e => reached.has(e.id) && !e.proj);
  const ids = new Set(moving.map(e => e.id));
  const paths = moving.map(e => e.t === 'text' && e.path);
  return {
    ents: moving,
    cons: cons.filter(c => c.refs.some(ref => ids.has(ref.e))),
    anchors: ents.filter(e => !ids.has(e.id) && (reached.has(e.id) || paths.includes(e.id))),
  };
}
