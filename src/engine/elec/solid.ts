// What the kernel needs to make the board a solid. Pours and the rings of vias are left out.
import type { Board3d, SolidHole, SolidPart } from '../kernel/features/inserted/board';
import { drilledOnce } from '../kernel/features/inserted/drills';
import { deviceById, footprintOf } from './library/registry';
import { allPads, boardOutline, partPads } from './placement';
import type { Board, Schematic, Side } from './types';

/** `before` is what it was the last time: a part whose reference has changed keeps its body. */
export function boardSolid(sch: Schematic, brd: Board, before?: Board3d): Required<Board3d> {
  const pads = allPads(brd);
  const bodies = bodyKeys(sch, brd, before);
  const idOf = (ref: string) => bodies.get(ref)?.id ?? ref;
  const bySide = <T>(of: (side: Side) => T) => ({ top: of('top'), bottom: of('bottom') });
  return structuredClone({
    named: true,
    thickness: brd.thickness ?? 1.6,
    outline: boardOutline(brd),
    holes: withKeys(
      [
        ...brd.parts.flatMap(part =>
          partPads(part).flatMap(({ hole: [x, y], drill }, i) =>
            drill ? [{ x, y, d: drill, id: `${idOf(part.ref)}_${i}` }] : [],
          ),
        ),
        ...brd.vias.map(({ x, y, drill, id }) => ({ x, y, d: drill, id })),
        ...brd.holes.map(({ x, y, d, id }) => ({ x, y, d, id })),
      ],
      before?.holes,
    ),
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
      return { ref, x, y, rot, side, body: footprintOf(part)?.body3d ?? null, dev, ...bodies.get(ref) };
    }),
  });
}

const keyOf = ({ key, ref }: SolidPart): string => key ?? ref;

/** The imported parts whose bodies were not there before: their footprints do not tell how high they are. */
export function guessedHeights({ parts = [] }: Board3d, before?: Board3d): string[] {
  const known = before?.parts?.map(keyOf);
  return parts
    .filter(part => deviceById(part.dev ?? '')?.imported && !known?.includes(keyOf(part)))
    .map(part => part.ref);
}

/** What other features know the parts' bodies by. */
function bodyKeys(sch: Schematic, brd: Board, { parts: before = [] }: Board3d = {}) {
  const ids = new Map(sch.parts.map(({ ref, id }) => [ref, id]));
  const parts = brd.parts.map(({ ref }) => ({ ref, id: ids.get(ref) }));
  const held = new Map(before.map(part => [part.id, keyOf(part)]));
  const taken = new Set(parts.map(({ id }) => id && held.get(id)));
  const freeKey = (ref: string) => {
    const old = before.find(part => part.ref === ref)?.key ?? ref;
    let key = old;
    for (let n = 2; taken.has(key); n++) key = `${ref}_${n}`;
    taken.add(key);
    return key;
  };
  return new Map(
    parts.map(({ ref, id }) => {
      const key = (id && held.get(id)) ?? freeKey(ref);
      return [ref, { id, ...(key !== ref && { key }) }];
    }),
  );
}

/** Holes of before the ids were known by their number, after the board itself. */
function withKeys(holes: SolidHole[], before: SolidHole[] = []): SolidHole[] {
  const known = new Map(before.flatMap(({ id, key }) => (id && key ? [[id, key]] : [])));
  const numbers = new Map(
    drilledOnce(before).map(({ x, y, d, id }, i) => [id ? '' : [x, y, d].join(), String(i + 1)]),
  );
  return holes.map(hole => {
    const key = known.get(hole.id!) ?? numbers.get([hole.x, hole.y, hole.d].join());
    return { ...hole, ...(key && { key }) };
  });
}

/** Boards of before know their parts by reference alone. */
export function identifyParts(sch: Schematic, { parts = [] }: Board3d): void {
  for (const part of parts) part.id ??= sch.parts.find(({ ref }) => ref === part.ref)?.id;
}
