// Values inside plain records by a dotted path such as "at.0" or "thin.t".

export const getAt = (record: any, path: string): any =>
  path
    .split('.')
    .reduce((node, key) => (node != null && Object.hasOwn(node, key) ? node[key] : undefined), record);

/** Sets a value that is there already; a path that leads nowhere changes nothing. */
export function setAt(record: any, path: string, value: unknown): boolean {
  const cut = path.lastIndexOf('.');
  const owner = cut < 0 ? record : getAt(record, path.slice(0, cut));
  const key = path.slice(cut + 1);
  if (owner === null || typeof owner !== 'object' || !Object.hasOwn(owner, key)) return false;
  owner[key] = value;
  return true;
}
