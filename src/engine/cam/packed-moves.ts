// Moves in a few arrays of numbers: a print has hundreds of thousands, and as records they would take the
// page longer to receive than the worker to make.
import type { MoveKind, PrintPart, Toolpath, ToolpathMove } from './types';

const KINDS: MoveKind[] = ['r', 'p', 'c', 'l'];
const PARTS: (PrintPart | undefined)[] = [undefined, 'outer', 'inner', 'skin', 'infill', 'support', 'brim'];

export interface PackedMoves {
  kinds: Uint8Array;
  parts: Uint8Array;
  /** x, y, z and e by turns. */
  at: Float64Array;
  /** Moves that say more than these, by their place. */
  more: [number, ToolpathMove][];
}

export type PackedToolpath = Omit<Toolpath, 'moves'> & { moves: PackedMoves };

function saysMore(move: ToolpathMove): boolean {
  for (const key in move) if (key !== 'k' && key !== 'x' && key !== 'y' && key !== 'z') return true;
  return false;
}

export function packed({ moves, ...rest }: Toolpath): PackedToolpath {
  const [kinds, parts] = [new Uint8Array(moves.length), new Uint8Array(moves.length)];
  const at = new Float64Array(4 * moves.length);
  const more: [number, ToolpathMove][] = [];
  moves.forEach((move, i) => {
    const { k, x, y, z, e, part } = move;
    if (!rest.print && saysMore(move)) more.push([i, move]);
    kinds[i] = KINDS.indexOf(k);
    parts[i] = PARTS.indexOf(part);
    at[4 * i] = x;
    at[4 * i + 1] = y;
    at[4 * i + 2] = z;
    at[4 * i + 3] = e ?? 0;
  });
  return { ...rest, moves: { kinds, parts, at, more } };
}

export function unpacked({ moves: { kinds, parts, at, more }, ...rest }: PackedToolpath): Toolpath {
  const moves: ToolpathMove[] = [];
  for (let i = 0; i < kinds.length; i++) {
    const k = KINDS[kinds[i]];
    const part = PARTS[parts[i]];
    const x = at[4 * i];
    const y = at[4 * i + 1];
    const z = at[4 * i + 2];
    moves.push(part ? { k, x, y, z, e: at[4 * i + 3], part } : { k, x, y, z });
  }
  for (const [i, move] of more) moves[i] = move;
  return { ...rest, moves };
}
