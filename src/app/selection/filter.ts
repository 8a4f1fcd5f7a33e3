// What the next pick may take: the open command's field decides, else the menu of selection filters.
import type { SelFilter } from '../commands/types';
import { A } from '../state';
import { isCorner } from './corners';
import type { PickFilter } from './types';

/** Fields with rules of their own want "other": no plain item answers them. */
const BY_FIELD: Record<SelFilter, PickFilter> = {
  faces: { faces: true, want: 'face' },
  edges: { edges: true, want: 'edge' },
  bodies: { faces: true, bodies: true, want: 'body' },
  points: { faces: true, points: true, want: 'point' },
  planes: { faces: true, planes: true, want: 'other' },
  axes: { edges: true, axes: true, want: 'other' },
  cpoints: { faces: true, points: true, cpoints: true, want: 'other' },
  curves: { curves: true, want: 'other' },
  profiles: { profiles: true, want: 'other' },
  lprofiles: { profiles: true, lprofiles: true, want: 'other' },
  splittool: { faces: true, curves: true, splittool: true, want: 'other' },
  flangeedge: { edges: true, lprofiles: true, flangeedge: true, want: 'other' },
  bendfaces: { faces: true, bendfaces: true, want: 'other' },
};

export function currentFilter(): PickFilter {
  if (A.mode === 'pickPlane') return { faces: true };
  const field = A.cmd?.activeField;
  if (!field?.filter) return plainFilter();
  return field.corners ? { ...BY_FIELD[field.filter], takes: isCorner } : BY_FIELD[field.filter];
}

function plainFilter(): PickFilter {
  const [faces, edges, bodies] = ['faces', 'edges', 'bodies'].map(key => A.selFilter[key] !== false);
  if (faces) return edges || bodies ? { faces, edges } : { faces, want: 'face' };
  // A face then stands for its body.
  if (edges) return bodies ? { faces: true, edges, noFaces: true } : { edges, want: 'edge', noFaces: true };
  return bodies ? { faces: true, want: 'body' } : { want: 'nothing' };
}
