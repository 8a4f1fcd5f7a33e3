// What the 3D view is given and what it answers. It knows the kernel by these types only.
import type { BufferGeometry, LineSegments, Material, Mesh, Object3D, Vector3 } from 'three';
import type { Mat4, Vec3 } from '../base/vec';
import type { EdgeData, FaceGroup, KernelShape, MeshData } from '../engine/kernel/types';

/** How a body looks, as resolved by the appearance table. */
export interface BodyLook {
  color?: string | number;
  metalness?: number;
  roughness?: number;
  opacity?: number;
  tex?: string;
  texMap?: any;
  appearance?: string;
  material?: string;
  /** The key of the body that this one is a copy or a piece of. */
  like?: string;
}

/** One body for `setBodies`. */
export interface BodyDisplayInput {
  key: string;
  name: string;
  shape: KernelShape;
  surface?: boolean;
  comp?: string;
  meshBody?: boolean;
  mesh?: boolean;
  meshData: MeshData;
  edgeData: EdgeData;
  edgeMids: Map<number, Vec3>;
  faces: Map<number, KernelShape>;
  /** Where a moved copy stands, seen from the triangles it shares with its source. */
  xf?: Mat4;
  /** True while the user drags the body. */
  xfLive?: boolean;
  visible?: boolean;
  ghost?: boolean;
  look?: BodyLook;
}

export interface DisplayedEdge {
  id: number;
  pts: Vector3[];
  mid: Vec3 | undefined;
  body: string;
  sphere?: { c: Vector3; r: number } | null;
}

export interface DisplayedBody {
  key: string;
  name: string;
  mesh: Mesh<BufferGeometry, Material>;
  lines: LineSegments;
  edges: DisplayedEdge[];
  xfM: Mat4 | null;
  /** What shows the body away from its true place: a joint drive, and after that a storyboard. */
  places?: { drive?: Mat4; pose?: Mat4 };
  /** Both together; none while the body is at home. */
  away?: Mat4;
  /** What lies on it and goes with it, such as pictures. */
  riders?: Object3D[];
  meshy: boolean;
  faceGroups: FaceGroup[];
  faces: Map<number, KernelShape>;
  shape: KernelShape;
  visible: boolean;
  ghost?: boolean;
  look?: BodyLook;
  surface?: boolean;
  comp?: string;
  _mat: Material;
  [added: string]: any;
}

export interface PickFlags {
  faces?: boolean;
  edges?: boolean;
  bodies?: boolean;
  points?: boolean;
  /** Keys of bodies that the pick goes through. */
  skip?: ReadonlySet<string>;
  /** Of the edges, only those that pass. */
  takes?(edge: DisplayedEdge, body: DisplayedBody): boolean;
}

export type PickHit =
  | {
      kind: 'face';
      body: string;
      faceId: number | undefined;
      point: Vector3;
      normal: Vector3;
      dist: number;
      group: FaceGroup | undefined;
      bodyRef: DisplayedBody;
    }
  | { kind: 'edge'; body: string; edge: DisplayedEdge; d: number; point: Vector3 };
