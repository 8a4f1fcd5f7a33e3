/** How many things of each kind a file holds that became no curves. */
export type LeftOut = Map<string, number>;

export function leaveOut(leftOut: LeftOut, kind: string): void {
  leftOut.set(kind, (leftOut.get(kind) ?? 0) + 1);
}

const plural = (kind: string): string => kind.replace(/y$/, 'ie').replace(/ch$/, 'che').concat('s');

/** "Left out: 2 blocks, 1 text."; empty when nothing was. */
export function sayLeftOut(leftOut: LeftOut): string {
  const counts = [...leftOut].map(([kind, n]) => `${n} ${n === 1 ? kind : plural(kind)}`);
  return counts.length ? `Left out: ${counts.join(', ')}.` : '';
}
