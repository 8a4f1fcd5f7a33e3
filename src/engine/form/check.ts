// Cages from files and scripts are looked at before anything is computed from them.
import type { FormCage } from './cage';

const isPoint = (p: unknown): boolean => Array.isArray(p) && p.length === 3 && p.every(Number.isFinite);

/** What is wrong with a cage, in words for the user; null for a sound one. */
export function cageFault({ verts, faces, creases = [] }: FormCage): string | null {
  if (![verts, faces, creases].every(Array.isArray)) return 'A cage needs lists of verts, faces and creases';
  const vertex = verts.findIndex(p => !isPoint(p));
  if (vertex >= 0) return `Vertex ${vertex} of the cage is not a point of three numbers`;
  const isCorner = (v: number) => Number.isInteger(v) && v >= 0 && v < verts.length;
  const face = faces.findIndex(f => !Array.isArray(f) || f.length < 3 || !f.every(isCorner));
  if (face >= 0) return `Face ${face} of the cage needs three or more of the cage's vertices`;
  return creases.every(key => typeof key === 'string') ? null : 'A crease is named like "2_5"';
}
