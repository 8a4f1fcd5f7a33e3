import { random36 } from '../../base/ids';
import { A } from '../state';
import './state';

/** Names that the open design uses or used; a new id never equals one of them. */
const taken = new Set<string>();

/** A new id: prefix, running number, three random characters. */
export function nid(prefix: string): string {
  for (;;) {
    const id = prefix + (A.counter++).toString(36) + random36(3);
    if (!taken.has(id) && !A.features.some(f => f.id === id)) return id;
  }
}
A.nid = nid;

/** Remembers every id of a design that was read from a file, wherever it stands: a look or a name
 *  may outlive its body and must not pass to a new one. */
export function reserveIds(value: unknown): void {
  if (Array.isArray(value)) {
    if (typeof value[0] !== 'number') for (const item of value) reserveIds(item);
  } else if (value && typeof value === 'object') {
    for (const [key, item] of Object.entries(value)) {
      taken.add(key.split(/[:#]/)[0]);
      if (key === 'id' && typeof item === 'string') taken.add(item);
      else reserveIds(item);
    }
  }
}
