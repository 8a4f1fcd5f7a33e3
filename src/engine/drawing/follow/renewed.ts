// Faces that were made anew under an annotation. One that was pushed is known by what the push called it; of another,
// only the faces around it can tell, and none of those takes its place.
import { cross, len, sub } from '../../../base/vec';
import type { ModelEdge } from '../../hlr';
import { isPushed } from '../../kernel/occt';
import type { EdgeRef } from '../types';
import { edgesOfFace, faceNamesOf, namesAt } from './corners';
import { SAME } from './landmarks';

const partsOf = (text: string) => text.split('+');

/** With a part in common, they are one face, or were. */
export const isOneFace = (a: string, b: string): boolean => {
  const parts = partsOf(b);
  return partsOf(a).some(part => parts.includes(part));
};

const known = new WeakMap<ModelEdge[], { parts: string[]; pushed: string[] }>();

function partsIn(edges: ModelEdge[]) {
  let found = known.get(edges);
  if (!found) {
    const parts = [...new Set(faceNamesOf(edges).flatMap(partsOf))].filter(Boolean);
    known.set(edges, (found = { parts, pushed: parts.filter(part => part.includes('.z/')) }));
  }
  return found;
}

/** A face is also called what it, or a piece of it, was pushed to; and from where, while the push is off. */
function nameNow(name: string, bodies: ModelEdge[][], beside: string[], isAlone: boolean): string {
  const was = partsOf(name);
  // The sides of round faces have a sign before their names.
  if (!name || '<=>'.includes(name[0])) return name;
  const there = bodies.map(partsIn);
  const isThere = there.some(({ parts }) => was.some(one => parts.includes(one)));
  const others = new Set(beside.flatMap(partsOf));
  const ends = there.flatMap(({ pushed }) =>
    pushed.filter(now => !others.has(now) && was.some(one => isPushed(one, now))),
  );
  const starts = there.flatMap(({ parts }) =>
    isThere ? [] : parts.filter(now => !(isAlone && others.has(now)) && was.some(one => isPushed(now, one))),
  );
  return [...new Set([...was, ...ends, ...starts])].join('+');
}

function withNames(ref: EdgeRef, now: (name: string) => string, faceNow = now): EdgeRef {
  const { name, meets, faces } = ref;
  return {
    ...ref,
    ...(name && { name: { w: name.w.map(now), ...(name.v && { v: name.v.map(now) }) } }),
    ...(meets && { meets: meets.map(all => all.map(now)) }),
    ...(faces && { faces: faces.map(all => all.map(faceNow)) }),
  };
}

/** Where a push of one piece is off, edges and corners tell the pieces apart; a face alone cannot. */
export const renamed = (ref: EdgeRef, bodies: ModelEdge[][]): EdgeRef => {
  const called = (isAlone: boolean) => (name: string) => nameNow(name, bodies, ref.beside ?? [], isAlone);
  return withNames(ref, called(false), called(true));
};

/** Once it is found, a face is no longer called what other pieces of it were pushed to. */
export function settled(before: EdgeRef, edges: ModelEdge[], { name, p }: EdgeRef): EdgeRef {
  const here = [...(name?.w ?? []), ...namesAt(edges, p)];
  const { parts } = partsIn(edges);
  const others = new Set(before.beside);
  const now = withNames(before, text => {
    const face = text.includes('.z/') && here.find(one => isOneFace(one, text));
    if (!face) return text;
    const isOther = (part: string) => parts.includes(part) && !partsOf(face).includes(part);
    for (const part of partsOf(text).filter(isOther)) others.add(part);
    return partsOf(text)
      .filter(part => !isOther(part))
      .join('+');
  });
  return { ...now, beside: [...others] };
}

type Named = Pick<EdgeRef, 'name'>;
export const sharesFace = ({ name: a }: Named, { name: b }: Named): boolean =>
  !!a?.w.some(one => one && b?.w.some(other => isOneFace(one, other)));

export const isCoaxial = ({ round: a }: Pick<EdgeRef, 'round'>, { round: b }: Pick<EdgeRef, 'round'>) =>
  !!a && !!b && len(cross(sub(b.o, a.o), a.n)) < SAME;

/** The faces at the other rims of those that meet in a round edge, or at the far ends of the edges of a corner. */
export function besideOf(edges: ModelEdge[], ref: EdgeRef, before: EdgeRef | null = null): string[] {
  const faces = ref.round ? (ref.name?.w ?? []) : ref.at === 'end' ? namesAt(edges, ref.p) : [];
  const here = faces.filter(Boolean);
  const around = here.flatMap(face =>
    edgesOfFace(edges, face).flatMap(({ pts, arc, name }) => {
      if (ref.round) return isCoaxial(ref, { round: arc }) ? name!.w : [];
      const isOwn = name!.w.every(one => here.some(own => isOneFace(own, one)));
      return isOwn && !arc ? [pts[0], pts.at(-1)!].flatMap(end => namesAt(edges, end)) : [];
    }),
  );
  const own = [...here, ...(before?.name?.w ?? []), ...(before?.meets?.flat() ?? [])];
  const all = new Set([...around, ...(before?.beside ?? [])]);
  return [...all].filter(one => one && !own.some(face => isOneFace(face, one)));
}

/** True for a place on a face that was there beside the one that is gone. */
export const isBeside = (old: EdgeRef, names: string[]): boolean =>
  names.some(name => old.beside?.some(one => isOneFace(one, name)));
