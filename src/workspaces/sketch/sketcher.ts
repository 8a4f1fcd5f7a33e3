// The sketch editor: one for the whole page. The class keeps the fields, which every file of this
// folder reads and sets; the work lies in functions beside it that take the editor first. The short
// methods are what the rest of the program, and the tools everywhere, call.
import { updateTitle } from '../../app/document/title';
import { Group, type Vector3 } from 'three';
import type { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import type { AppState } from '../../app/state';
import type { Vec2 } from '../../base/vec';
import type { PlaneFrame, SketchFeature, SketchPlaneRef } from '../../engine/kernel/types';
import type { SketchConstraint, SketchEntity, SketchPointRef, TextEntity } from '../../engine/sketchcore';
import type { Viewer } from '../../viewer';
import type { SketchDrawOptions } from '../../app/display/sketches';
import { analyze } from './analyze';
import { autoConstrain } from './constraints/auto';
import { newText } from './dialogs/text';
import { Drawing, render } from './display/drawing';
import { buildSketchObject, type Drawn } from './display/object';
import { type CurveOnShow, pickCurve, pickProfile, type ProfileOnShow } from './display/picks';
import * as edit from './edit';
import * as history from './history';
import * as input from './input';
import * as life from './enter-exit';
import { liveValues, onKey } from './live';
import { NewShape } from './new-shape';
import { renderPalette } from './palette';
import * as plane from './plane';
import * as selection from './select';
import * as tools from './set-tool';
import { setTheme } from './theme';
import type * as T from './types';

export class Sketcher2 {
  /** The drawing of the open sketch, and the squares shown while a plane is picked. */
  readonly root = new Group();
  readonly planes = new Group();
  readonly mats = new Map<string, LineMaterial>();
  readonly drawing = new Drawing();
  readonly gridGroup = new Group();
  /** The view that the grid was made for. */
  gridSeen = '';

  // Kept from sketch to sketch
  tool = 'line';
  private snaps = true;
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
  /** The sketch as it was when nobody had touched it. */
  entered: { ents: SketchEntity[]; cons: SketchConstraint[] } | null = null;
  /** The id that a new sketch will have. */
  newId: string | null = null;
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
  /** What the fields beside the shape being drawn say, and which of them were typed into. */
  get typedVals(): number[] | null {
    return liveValues(this);
  }
  get typedTouched(): boolean[] | null {
    return this.typedVals?.map((_, i) => !!this.making.typed[i]) ?? null;
  }

  /** The text of the open dialog as it would be made now. */
  get skText(): TextEntity | null {
    return newText().made;
  }

  /** Free points go to the grid. Also switched from the bar of the view. */
  get snapGrid(): boolean {
    return this.snaps;
  }
  set snapGrid(on: boolean) {
    this.snaps = on;
    renderPalette(this);
  }

  // ---------------------------------------------------------------- entities and constraints

  E(id: string): SketchEntity | undefined {
    return this.ents.find(e => e.id === id);
  }
  selEnts(): string[] {
    return edit.selEnts(this);
  }
  addEnt(e: SketchEntity): string {
    return edit.addEnt(this, e);
  }
  addLine(a: Vec2, b: Vec2, more?: object): string {
    return edit.addLine(this, a, b, more);
  }
  cons_(
    t: SketchConstraint['t'],
    refs: SketchPointRef[],
    more?: Partial<SketchConstraint>,
  ): SketchConstraint {
    return edit.addCons(this, t, refs, more);
  }
  replace(ids: string[], ents: SketchEntity[]): void {
    edit.replace(this, ids, ents);
  }

  /** Solves the sketch and finds what is still free. */
  analyze(): void {
    analyze(this);
    updateTitle();
  }
  render(): void {
    render(this);
  }

  // ---------------------------------------------------------------- life

  startPlanePick(): void {
    plane.startPlanePick(this);
  }
  hoverPlane(x: number, y: number): void {
    plane.hoverPlane(this, x, y);
  }
  planeHit(x: number, y: number): plane.PlaneHit | null {
    return plane.planeHit(this, x, y);
  }
  pickPlaneAt(x: number, y: number): void {
    plane.pickPlaneAt(this, x, y);
  }
  choosePlane(ref: SketchPlaneRef): void {
    plane.choosePlane(this, ref);
  }
  cancelPlanePick(): void {
    plane.cancelPlanePick(this);
  }
  enter(ref: SketchPlaneRef, feature?: SketchFeature | null): void {
    life.enter(this, ref, feature);
  }
  /** Leaves the sketch; with `commit` it goes into the design. */
  exit(commit: boolean): void {
    life.exit(this, commit);
  }
  lookAt(centre?: boolean): void {
    life.lookAt(this, centre);
  }

  // ---------------------------------------------------------------- tools, keys, pointer

  setTool(tool: string): void {
    tools.setTool(this, tool);
  }
  /** Shows the choices of the active tool anew. */
  featureOptions(): void {
    renderPalette(this);
  }
  escape(): void {
    tools.stepBack(this);
  }
  autoConstrain(onlySelected?: boolean): void {
    autoConstrain(this, onlySelected);
  }
  toggleConstruction(): void {
    selection.toggleConstruction(this);
  }
  deleteSelected(): void {
    selection.deleteSelected(this);
  }
  setTheme(name: string): void {
    setTheme(this, name);
  }
  onKey(event: KeyboardEvent): boolean {
    return onKey(this, event);
  }
  onDown(event: T.PointerLike): void {
    input.onDown(this, event);
  }
  onMove(event: T.PointerLike): void {
    input.onMove(this, event);
  }
  onUp(event: T.PointerLike): void {
    input.onUp(this, event);
  }
  clickPickTool(event: T.PointerLike): void {
    input.clickPickTool(this, event);
  }
  onDouble(_event?: T.PointerLike): void {
    input.onDouble(this);
  }

  // ---------------------------------------------------------------- finished sketches

  buildSketchObject(sketch: Drawn, at: PlaneFrame, options: SketchDrawOptions): Group {
    return buildSketchObject(this, sketch, at, options);
  }
  pickCurve(x: number, y: number): CurveOnShow | null {
    return pickCurve(this, x, y);
  }
  pickProfile(x: number, y: number): ProfileOnShow | null;
  pickProfile(x: number, y: number, sketch: string): number | null;
  pickProfile(x: number, y: number, sketch?: string) {
    return pickProfile(this, x, y, sketch);
  }

  // ---------------------------------------------------------------- undo

  /** Records the sketch before a change. */
  push(): void {
    history.push(this);
  }
  undo(): void {
    history.undo(this);
  }
  redo(): void {
    history.redo(this);
  }
}
