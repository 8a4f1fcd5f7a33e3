// Flatten: picked faces laid out as the lines of a new sketch beside the model.
import { Wanted } from '../../kit/needed';
import { roundTo } from '../../../../base/numbers';
import type { Vec2 } from '../../../../base/vec';
import { dist } from '../../../../base/vec2';
import { type Flattened, flattenFaces } from '../../../../engine/inspect/flatten';
import { bounds } from '../../../../engine/kernel/occt';
import { toast } from '../../../../ui/messages';
import { displayedBody } from '../../../display/displayed-body';
import { trianglesOf } from '../../../inspect/shown';
import type { SelectionItem } from '../../../selection/types';
import { A } from '../../../state';
import { picksFor } from '../../kit/picks';
import { addCommands, command } from '../../table';

/** A sketch of more lines would hold up every rebuild. */
const MOST_LINES = 20_000;

function faceTris(item: SelectionItem) {
  if (item.kind !== 'face') return [];
  const body = displayedBody(item.body);
  const group = body?.faceGroups.find(({ faceId }) => faceId === item.faceId);
  if (!body || !group) return [];
  const { pos, idx } = trianglesOf(body);
  const own = group.region?.idx ?? (idx as Uint32Array).subarray(group.start, group.start + group.count);
  return [{ pos, idx: own, soup: body.meshy }];
}

/** To the right of every body, level with the foremost. */
function besideModel(gap: number): Vec2 {
  const boxes = A.viewer.bodies.map(body => bounds(body.shape));
  return [Math.max(0, ...boxes.map(([, max]) => max[0])) + gap, Math.min(0, ...boxes.map(([min]) => min[1]))];
}

let last: Flattened;

const flatten = command<{ faces: SelectionItem[]; gap: number }>({
  name: 'Flatten',
  icon: 'plane',
  tip: 'Lays faces out flat in a new sketch, as a template for paper, fabric or foil.',
  presel: picksFor('faces', 'face'),
  defaults: () => ({ faces: [], gap: 20 }),
  fields: () => [
    {
      key: 'faces',
      type: 'sel',
      label: 'Faces',
      filter: 'faces',
      hint: 'the faces to lay flat (connected faces unfold together)',
    },
    { key: 'gap', type: 'number', label: 'Distance from Model', otherwise: 0 },
  ],
  build({ faces, gap }) {
    if (!faces.length) throw new Wanted('Pick the faces to flatten');
    last = flattenFaces(faces.flatMap(faceTris));
    if (last.segs.length > MOST_LINES)
      throw new Error('These faces tear into too many pieces — pick fewer, or lower the detail of the body');
    const [x, y] = besideModel(gap || 0);
    const placed = (p: Vec2): Vec2 => [roundTo(p[0] + x, 4), roundTo(p[1] + y, 4)];
    const entities = last.segs
      .map(([a, b], i) => ({
        id: `e${i.toString(36).padStart(6, '0')}`,
        t: 'line',
        a: placed(a),
        b: placed(b),
      }))
      .filter(({ a, b }) => dist(a, b) > 1e-4);
    if (!entities.length) throw new Error('Nothing to flatten');
    const plane = { o: [0, 0, 0], x: [1, 0, 0], n: [0, 0, 1] };
    return { type: 'sketch', name: 'Flattened', plane, entities, constraints: [] };
  },
  after() {
    const { area, stretch } = last;
    const gaps =
      stretch > 0.5 ? ` — the shape isn't developable, outline gaps up to ${stretch.toFixed(1)}%` : '';
    toast(`Flattened ${Math.round(area)} mm² into a sketch on the XY plane${gaps}`);
  },
});

addCommands({ flatten });
