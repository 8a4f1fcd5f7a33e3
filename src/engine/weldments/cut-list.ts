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

/** `parts` is how many equal pieces the body is. */
export function cutList(bodies: readonly { name: string; weld?: WeldInfo; parts?: number }[]): CutListRow[] {
  const rows = new Map<string, CutListRow>();
  for (const { name, weld, parts = 1 } of bodies) {
    if (!weld) continue;
    const piece = {
      label: weld.label,
      length: Math.round(2 * weld.length) / 2,
      ends: weld.ends.toSorted().join(' / '),
    };
    const key = JSON.stringify(piece);
    const row = rows.get(key) ?? { ...piece, qty: 0, bodies: [] };
    row.qty += parts;
    row.bodies.push(name);
    rows.set(key, row);
  }
  return [...rows.values()].sort((a, b) => a.label.localeCompare(b.label) || b.length - a.length);
}
