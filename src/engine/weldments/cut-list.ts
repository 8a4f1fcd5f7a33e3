// What to saw: the members of all frames, with equal pieces counted together.

export interface WeldInfo {
  profile: string;
  size: string;
  /** "Square Tube 25 x 25 x 2" */
  label: string;
  /** From tip to tip. */
  length: number;
  /** "square", "coped" or "miter 45.0°", at the start and at the end of its line. */
  ends: string[];
}

export interface CutListRow {
  label: string;
  /** To half a millimetre. */
  length: number;
  ends: string;
  qty: number;
  bodies: string[];
}

/** What was joined to a bar does not make it longer. */
const CUT = 1;

function pieceOf(weld: WeldInfo, now: BarPiece): Pick<CutListRow, 'label' | 'length' | 'ends'> {
  const isCut = now.length < weld.length - CUT;
  const length = isCut ? now.length : now.edge > weld.length + CUT ? now.edge : weld.length;
  return {
    label: weld.label,
    length: Math.round(2 * length) / 2,
    ends: isCut ? 'cut in the model' : weld.ends.toSorted().join(' / '),
  };
}

export interface BarPiece {
  /** From tip to tip, with what was joined to it. */
  length: number;
  /** Its longest straight edge, which nothing that was joined makes longer. */
  edge: number;
}

export interface Bar {
  name: string;
  weld: WeldInfo;
  /** As they are now. */
  pieces: BarPiece[];
}

/** One that was joined to others, as it was then. */
export interface JoinedBar extends Bar {
  /** Of the body that it was. */
  key: string;
}

export function cutList(bars: readonly Bar[]): CutListRow[] {
  const rows = new Map<string, CutListRow>();
  for (const { name, weld, pieces } of bars)
    for (const piece of pieces.map(now => pieceOf(weld, now))) {
      const key = JSON.stringify(piece);
      const row = rows.get(key) ?? { ...piece, qty: 0, bodies: [] };
      row.qty++;
      if (row.bodies.at(-1) !== name) row.bodies.push(name);
      rows.set(key, row);
    }
  return [...rows.values()].sort((a, b) => a.label.localeCompare(b.label) || b.length - a.length);
}
