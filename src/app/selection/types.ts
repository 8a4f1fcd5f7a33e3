// One record per picked thing; points and vectors are in world millimetres. Face and edge ids are
// kernel hashes, good only while the shapes they came from are shown: features store points.
import type { Vec3 } from '../../base/vec';
import type { PickFlags } from '../../viewer/types';

export type SelectionItem =
  /** `comp`: the component that was chosen as a whole, and the body with it. */
  | { kind: 'body'; body: string; comp?: string }
  | {
      kind: 'face';
      body: string | null;
      faceId: number | null;
      point: Vec3;
      normal?: Vec3;
      planar?: boolean;
      center?: Vec3;
    }
  | { kind: 'edge'; body: string | null; id: number | null; mid: Vec3 }
  | {
      kind: 'point';
      body: string | null;
      point: Vec3;
      normal?: Vec3;
      faceId?: number | null;
      snap?: 'corner' | 'midpoint' | 'centre';
      /** The point of a sketch that it was picked on. */
      on?: { sketch: string; e: string; k: string };
    }
  | { kind: 'curve'; sketch: string; entity: string; point?: Vec3 }
  | { kind: 'profile'; sketch: string; region: number }
  | { kind: 'plane'; id: string }
  | { kind: 'axis'; id: string }
  | { kind: 'cpoint'; id: string; point?: Vec3 }
  | { kind: 'bendref'; id: string; point?: Vec3 };

/** What a field gives whose filter lets only this kind through. */
export type Picked<K extends SelectionItem['kind']> = Extract<SelectionItem, { kind: K }>;

export interface PickFilter {
  faces?: boolean;
  edges?: boolean;
  points?: boolean;
  bodies?: boolean;
  planes?: boolean;
  axes?: boolean;
  cpoints?: boolean;
  curves?: boolean;
  profiles?: boolean;
  lprofiles?: boolean;
  splittool?: boolean;
  flangeedge?: boolean;
  bendfaces?: boolean;
  want?: string;
  takes?: PickFlags['takes'];
  noFaces?: boolean;
}
