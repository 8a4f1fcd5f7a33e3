// The order of versions, which host and page must agree on.

/** The three numbers of a version; a part without leading digits counts as 0. */
const vnum = (version: string): number[] =>
  [0, 1, 2].map(i => Number.parseInt(String(version).split('.')[i], 10) || 0);

export function newer(a: string, b: string): boolean {
  const [left, right] = [vnum(a), vnum(b)];
  const at = left.findIndex((part, i) => part !== right[i]);
  return at >= 0 && left[at] > right[at];
}
