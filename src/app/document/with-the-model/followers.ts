// What is kept outside the timeline and goes with the model: run when a rebuilt model is to stay.
import { A } from '../../state';
import { designChanged } from '../hooks';

/** Each brings its records to where the model has gone. */
export const followers: (() => void)[] = [];

/** Each is told of a body that was cut off another since the design was opened. */
export const cutOff: ((key: string, from: string) => void)[] = [
  (key, from) => {
    if (A.hidden.bodies.has(from)) A.hidden.bodies.add(key);
  },
];

/** Bodies that were there: the user may have left them out of something on purpose. */
let known: Set<string> | null = null;
designChanged.push(() => (known = null));

export function followModel(): void {
  const { bodies } = A.result;
  for (const { key, from, piece } of known ? bodies : [])
    if (piece && from && !known!.has(key)) for (const tell of cutOff) tell(key, from);
  known = new Set([...(known ?? []), ...bodies.map(({ key }) => key)]);
  for (const follow of followers) follow();
}
