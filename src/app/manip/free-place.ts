// Where the box of a value covers nothing that may be clicked next: a face or an edge under it would be out of reach.
import type { Vec2 } from '../../base/vec';
import { dialogPanel } from '../commands/dialog/dialog';
import { A } from '../state';
import { editorNow } from '../workspace/table';

/** How far it goes out of the way, in pixels: farther off nobody sees what it belongs to. */
const STEPS = [30, 60, 90, 130, 170, 220];
const AROUND = STEPS.flatMap((d): Vec2[] => [[d, 0], [0, d], [0, -d], [d, d], [d, -d], [-d, 0], [-d, d], [-d, -d]]); // biome-ignore format: ways
/** What lies a little beside it stays easy to hit. */
const MARGIN = 6;

const inside = ([x, y]: Vec2, { left, right, top, bottom }: DOMRect, by = 0): boolean =>
  x > left - by && x < right + by && y > top - by && y < bottom + by;

/** How far from `place` the box stands free; `last` where it stood before, so that it stays while it can. */
export function freePlace(place: DOMRect, room: DOMRect, last: Vec2, arrow: Vec2[]): Vec2 {
  const dialog = dialogPanel()?.getBoundingClientRect();
  const takesAreas = A.cmd?.activeField?.filter === 'profiles';
  const editor = editorNow()?.pointer?.();
  const isFree = ([dx, dy]: Vec2): boolean => {
    const at = new DOMRect(place.x + dx, place.y + dy, place.width, place.height);
    if (arrow.some(p => inside(p, at, MARGIN))) return false;
    return spots(at).every(
      ([x, y]) =>
        inside([x, y], room) &&
        !(dialog?.width && inside([x, y], dialog)) &&
        !A.viewer.pick(x, y, { faces: true }) &&
        !editor?.pick?.(x, y) &&
        !(takesAreas && A.sketcher.pickProfile(x, y)),
    );
  };
  return [[0, 0] as Vec2, last, ...AROUND].find(isFree) ?? [0, 0];
}

const spots = ({ left, right, top, bottom }: DOMRect): Vec2[] =>
  [left - MARGIN, (left + right) / 2, right + MARGIN].flatMap(x =>
    [top - MARGIN, bottom + MARGIN].map((y): Vec2 => [x, y]),
  );
