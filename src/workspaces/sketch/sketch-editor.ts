// What the files of this folder know of the sketch editor: what it holds, and what they may have it do. They ask
// for the part that they read. `Sketcher2` does the work, through them; they do not know it.
import { Group, type Vector3 } from 'three';
import type { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import type { AppState } from '../../app/state';
import type { Vec2 } from '../../base/vec';
import type { PlaneFrame, SketchFeature, SketchPlaneRef } from '../../engine/kernel/types';
import type {
  DrawnShape,
  SketchConstraint,
  SketchEntity,
  SketchPointRef,
  TiedPart,
} from '../../engine/sketchcore';
import type { Viewer } from '../../viewer';
import { Layers } from './display/layers';
import { NewShape } from './new-shape';
import type * as T from './types';

export abstract class SketchEditor {
  /** The drawing of the open sketch, and the squares shown while a plane is picked. */
  readonly root = new Group();
  readonly planes = new Group();
  readonly mats = new Map<string, LineMaterial>();
  readonly drawing = new Layers();
  readonly gridGroup = new Group();
  /** The view that the grid was made for. */
  gridSeen = '';

  // Kept from sketch to sketch
  tool = 'line';
  /** Corners of the polygon tools. */
  sides = 6;
  readonly opt: T.SketchOptions = {
    grid: true,
    profile: true,
    points: true,
    dims: true,
    cons: true,
    slice: false,
  };

  // The sketch being edited: copies, which reach the design when the sketch is finished
  plane: PlaneFrame | null = null;
  /** Null for a new sketch. */
  editF: SketchFeature | null = null;
  ents: SketchEntity[] = [];
  cons: SketchConstraint[] = [];
  drawn?: DrawnShape;
  /** The sketch as it was when nobody had touched it. */
  entered: { ents: SketchEntity[]; cons: SketchConstraint[] } | null = null;
  /** The id that a new sketch will have. */
  newId: string | null = null;
  /** Its loose ends are marked: something said that they leave an outline open. */
  marksEnds = false;
  hist: string[] = [];
  fut: string[] = [];

  // Selection: "entity", "entity|point" or "C:constraint"
  sel = new Set<string>();
  hoverKey: string | null = null;

  // What the active tool holds
  making = new NewShape();
  toolState: any = null;
  /** The next piece of the chain is a tangent arc. */
  arcMode = false;

  // The pointer
  down: T.PointerPress | null = null;
  mouse: { x: number; y: number } | null = null;
  cur: T.SnapResult | null = null;
  /** Where a dimension being placed has its label. */
  cursor: Vec2 | null = null;
  /** Points passed lately, newest first; new points align with them. */
  inferPts: Vec2[] = [];

  // What the last analysis found
  free: Set<string> | null = null;
  conflict = false;
  /** Something lies farther away than a design reaches. */
  outOfReach = false;

  // Dialogs and previews of single tools
  skDialog: T.SketchDialog | null = null;
  conicRho = 0.5;
  offsetPreview: { chain: SketchEntity[]; d: number } | null = null;
  /** The selected curves as Move/Copy would leave them. */
  movePreview: SketchEntity[] = [];

  /** The square beside the end of a chain that switches to arcs and back. */
  handlePos: Vec2 | null = null;

  /** Projection to return to when the sketch is left. */
  _prevProj: Viewer['projection'] | null = null;
  /** How the model was seen before the view turned to the sketch. */
  cameFrom: { dir: Vector3; up: Vector3; target: Vector3; turnedTo: Vector3 } | null = null;

  constructor(
    readonly A: AppState,
    readonly v: Viewer,
  ) {
    v.world.add(this.root, this.planes);
  }

  get clicks(): T.SnapResult[] {
    return this.making.clicks;
  }
  get pick(): T.PickItem[] {
    return this.making.pick;
  }
  E(id: string): SketchEntity | undefined {
    return this.ents.find(e => e.id === id);
  }

  /** Free points go to the grid. Also switched from the bar of the view. */
  abstract get snapGrid(): boolean;
  abstract set snapGrid(on: boolean);

  /** Records the sketch before a change; `before`, for one that only counts once it is known to have worked. */
  abstract push(before?: string): void;
  abstract undo(): void;
  abstract redo(): void;
  /** Solves the sketch and finds what is still free. Every change ends with it. */
  abstract analyze(): void;
  /** With `moving`, nothing else has changed since the last picture. */
  abstract render(moving?: TiedPart): void;

  abstract selEnts(): string[];
  abstract cons_(
    t: SketchConstraint['t'],
    refs: SketchPointRef[],
    more?: Partial<SketchConstraint>,
  ): SketchConstraint;
  abstract replace(ids: string[], ents: SketchEntity[]): void;

  abstract enter(ref: SketchPlaneRef, feature?: SketchFeature | null): void;
  /** Leaves the sketch; with `commit` it goes into the design. */
  abstract exit(commit: boolean): void;
  abstract lookAt(centre?: boolean): void;
  abstract setTool(tool: string): void;
  /** Shows the choices of the active tool anew. */
  abstract featureOptions(): void;
  abstract toggleConstruction(): void;
  abstract pickCurve(x: number, y: number): T.CurveOnShow | null;
}

/** The curves and constraints. */
export type Sketch = Pick<SketchEditor, 'ents' | 'cons' | 'E'>;
/** The sketch on its plane, as the view shows it. */
export type SeenSketch = Sketch & Pick<SketchEditor, 'plane' | 'v'>;
/** The sketch in the hands of a tool that changes it. */
export type EditedSketch = SeenSketch &
  Pick<SketchEditor, 'sel' | 'selEnts' | 'cons_' | 'replace' | 'push' | 'analyze' | 'render'>;
/** The shape under way, and what its tool goes by. */
export type Making = SeenSketch &
  Pick<SketchEditor, 'tool' | 'arcMode' | 'making' | 'clicks' | 'cur' | 'sides'>;
/** What lines are drawn with. */
export type Pens = Pick<SketchEditor, 'mats' | 'A' | 'v'>;
