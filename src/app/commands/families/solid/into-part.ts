// An area drawn on a part and extruded into it takes material away, and adds some on the way out, until the user
// says otherwise.
import { A } from '../../../state';
import type { Command } from '../../types';

interface Way {
  type: string;
  sketch: string | null;
  start: string;
  dir: string;
  extent: string;
  distance: number;
  flip: boolean;
  op: string;
}

/** The sketch of a face looks away from its part. */
const isOnPart = ({ type, sketch, start, dir }: Way): boolean =>
  type !== 'surface' && dir === 'one' && start === 'profile' && !!sketch && !!A.result.notes[sketch]?.home;

const goesIn = ({ extent, distance, flip }: Way): boolean => (extent === 'all' ? flip : distance < 0);

/** After another distance. */
export function followWay(cmd: Command<Way>): void {
  const { values } = cmd;
  if (cmd.editId || cmd.chosenOp || values.extent === 'object' || !isOnPart(values)) return;
  if (goesIn(values)) {
    values.op = 'cut';
    cmd.turnedToCut = true;
    cmd.apart = false;
  } else if (values.op === 'cut') values.op = 'join';
}

/** After another operation: there is nothing to cut outside the part. A typed parameter stays what it is. */
export function followOperation(cmd: Command<Way>): void {
  const { values } = cmd;
  const cuts = values.op === 'cut' || values.op === 'intersect';
  if (cuts === goesIn(values) || (!cuts && !cmd.turnedIn) || !isOnPart(values)) return;
  if (values.extent === 'distance' && cmd.exprs.distance) return;
  cmd.turnedIn = cuts;
  values.flip = cuts;
  if (!cmd.exprs.distance) values.distance = Math.abs(values.distance) * (cuts ? -1 : 1);
}
