// What the kernel needs to make the board a solid. Pours and the rings of vias are left out.
import type { Board3d } from '../kernel/features/inserted/boards';
import { footprintOf } from './library/registry';
import { allPads, boardOutline } from './placement';
import type { Board, Side } from './types';

export function boardSolid(brd: Board): Required<Board3d> {
  const pads = allPads(brd);
  const bySide = <T>(of: (side: Side) => T) => ({ top: of('top'), bottom: of('bottom') });
  return structuredClone({
    thickness: brd.thickness ?? 1.6,
    outline: boardOutline(brd),
    holes: [
      ...pads.flatMap(({ cx, cy, drill }) => (drill ? [{ x: cx, y: cy, d: drill }] : [])),
      ...brd.vias.map(({ x, y, drill }) => ({ x, y, d: drill })),
      ...brd.holes.map(({ x, y, d }) => ({ x, y, d })),
    ],
    copper: bySide(side =>
      brd.traces.filter(trace => trace.layer === side).map(({ a, b, w }) => ({ a, b, w })),
    ),
    pads: bySide(side =>
      pads
        .filter(pad => pad.layer === side || pad.layer === 'both')
        .map(({ cx, cy, w, h, rot, shape }) => ({ x: cx, y: cy, w, h, rot, shape })),
    ),
    parts: brd.parts.map(part => {
      const { ref, x, y, rot, side, dev } = part;
      return { ref, x, y, rot, side, body: footprintOf(part)?.body3d ?? null, dev };
    }),
  });
}
