/** Puts an item into the list that a map of lists holds for the key. */
export function addTo<K, T>(lists: Map<K, T[]>, key: K, item: T): void {
  const list = lists.get(key);
  if (list) list.push(item);
  else lists.set(key, [item]);
}

/** The items by key, keys and items in the order in which they come. */
export function groupBy<K, T>(items: readonly T[], keyOf: (item: T, index: number) => K): Map<K, T[]> {
  const lists = new Map<K, T[]>();
  for (let i = 0; i < items.length; i++) addTo(lists, keyOf(items[i], i), items[i]);
  return lists;
}
