// A circle that was deleted and drawn again around the same centre, such as a bore: it has another size, no more.
import { dist } from '../../../base/vec2';
import { curveOf, type KnownNames, type Named, wordsOf } from '../names/names';
import { renamed } from '../names/renamed';
import { TOL } from '../areas/sources';

/** More than this many times as large, or as small, it is another circle. */
const MOST = 1.6;

/** What is known, as if that circle had only been sized; null where there is none. */
export function asResized({ arr }: Named, known: KnownNames): KnownNames | null {
  const there = new Set(arr.src.map(({ id }) => id));
  const [gone, ...others] = [...known.curves, ...(known.others ?? [])].filter(id => !there.has(id));
  if (!gone || others.length) return null;
  const old = new Set([...known.curves, ...(known.others ?? [])]);
  const [now, ...more] = arr.src.filter(({ id }) => !old.has(id));
  if (now?.k !== 'A' || !now.closed || more.length) return null;
  const isOf = (word: string) => curveOf(word) === gone;
  const wasCircle = known.names.some(({ picked }) =>
    picked?.drawn.some(({ id, t }) => id === gone && t === 'circle'),
  );
  const points = known.names.flatMap(({ shape = [] }) =>
    shape.flat().flatMap(({ word, pts }) => (isOf(word) ? pts : [])),
  );
  if (!wasCircle || !points.length) return null;
  const far = points.map(p => dist(p, now.c));
  const [least, most] = [Math.min(...far), Math.max(...far)];
  if (most - least > 10 * TOL || most > MOST * now.r || now.r > MOST * least) return null;
  const successors = new Map(['+', '-'].map(side => [gone + side, now.id + side]));
  const names = known.names.map(name => {
    if (!wordsOf(name).some(isOf) && !name.picked?.drawn.some(({ id }) => id === gone)) return name;
    const shape = name.shape?.map(loop =>
      loop.map(({ word, pts }) => ({ word: successors.get(word) ?? word, pts })),
    );
    return { ...renamed(name, successors), shape };
  });
  const nowIs = (id: string) => (id === gone ? now.id : id);
  return { ...known, names, curves: known.curves.map(nowIs), others: known.others?.map(nowIs) };
}
