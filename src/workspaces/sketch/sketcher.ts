// The sketch editor: one for the whole page. The work lies in functions beside it that take the editor first; the
// short methods are what the rest of the program, and the tools everywhere, call.
import { updateTitle } from '../../app/document/title';
import type { Group } from 'three';
import type { Vec2 } from '../../base/vec';
import type { PlaneFrame, SketchFeature, SketchPlaneRef } from '../../engine/kernel/types';
import type {
  SketchConstraint,
  SketchEntity,
  SketchPointRef,
  TextEntity,
  TiedPart,
} from '../../engine/sketchcore';
import type { SketchDrawOptions } from '../../app/display/sketches';
import { analyze } from './analyze';
import { autoConstrain } from './constraints/auto';
import { newText } from './dialogs/text';
import { render } from './display/drawing';
import { buildSketchObject, type Drawn } from './display/object';
import { pickCurve, pickProfile } from './display/picks';
import * as edit from './edit';
import * as history from './history';
import * as input from './input';
import * as life from './enter-exit';
import { liveValues, onKey } from './live';
import { renderPalette } from './palette';
import * as plane from './plane';
import * as selection from './select';
import * as tools from './set-tool';
import { SketchEditor } from './sketch-editor';
import { localAt } from './snap/hits';
import { setTheme } from './theme';
import type * as T from './types';

/**
 * Adds hardly any state to what `SketchEditor` declares; the methods pass `this` on to functions
 * in the modules beside it. Those functions call back through the same methods: `deleteSelected`,
 * for one, goes to the selection module, which then calls `push`, `replace`, `analyze` and
 * `render` on this editor. A change of behaviour therefore belongs in the module, while a change
 * of signature here reaches both sides.
 */
export class Sketcher2 extends SketchEditor {
  /**
   * Reached through `snapGrid`, so that each switch from outside also redraws the palette.
   */
  private snaps = true;

  /** What the fields beside the shape being drawn say, and which of them were typed into. */
  get typedVals(): number[] | null {
    return liveValues(this);
  }
  get typedTouched(): boolean[] | null {
    // Runs parallel to `typedVals`: with three values and only `typed[1]` filled in, it gives
    // false, true, false. Null when there are no values to show.
    return this.typedVals?.map((_, i) => !!this.making.typed[i]) ?? null;
  }

  /** The text of the open dialog as it would be made now. */
  get skText(): TextEntity | null {
    // Made anew on each read, so two reads need not give the same object.
    return newText().made;
  }

  get snapGrid(): boolean {
    return this.snaps;
  }
  /**
   * The palette is drawn again whoever flips the switch, so it cannot show an old state. The
   * sketch itself is not rendered here.
   */
  set snapGrid(on: boolean) {
    this.snaps = on;
    renderPalette(this);
  }

  // ---------------------------------------------------------------- entities and constraints

  selEnts(): string[] {
    return edit.selEnts(this);
  }
  addEnt(e: SketchEntity): string {
    return edit.addEnt(this, e);
  }
  addLine(a: Vec2, b: Vec2, more?: object): string {
    return edit.addLine(this, a, b, more);
  }
  /**
   * The underscore keeps it apart from `cons`, the list of constraints on the same object.
   */
  cons_(
    t: SketchConstraint['t'],
    refs: SketchPointRef[],
    more?: Partial<SketchConstraint>,
  ): SketchConstraint {
    return edit.addCons(this, t, refs, more);
  }
  /**
   * With an empty `ents` this is how entities are deleted.
   */
  replace(ids: string[], ents: SketchEntity[]): void {
    edit.replace(this, ids, ents);
  }

  /**
   * Callers first change the sketch, then call this, then `render`, so that the picture shows the
   * solved positions. The title is brought up to date at the same time.
   */
  analyze(): void {
    // The bare name means the imported function, not this method; with `this.` in front it would
    // call itself without end. The same holds for `render`, `autoConstrain`, `setTheme`, `onKey`
    // and the others that share a name with their import.
    analyze(this);
    updateTitle();
  }
  render(moving?: TiedPart): void {
    render(this, moving);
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
  exit(commit: boolean): void {
    life.exit(this, commit);
  }
  lookAt(centre?: boolean): void {
    life.lookAt(this, centre);
  }

  // ---------------------------------------------------------------- tools, keys, pointer

  setTool(tool: string): void {
    // Not every name becomes the active tool: `construction` flips the selected curves and leaves
    // the tool as it was. Any other name drops the clicks made so far, even when that tool is
    // already active.
    tools.setTool(this, tool);
  }
  featureOptions(): void {
    renderPalette(this);
  }
  /**
   * Gives up one thing for each call, such as a drag, a dialog, the clicks, the tool or the
   * selection. From a spline with clicks it takes two calls to reach `select`.
   */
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
  /**
   * The event is accepted so that it can be called like the other pointer methods, but its
   * position is not used.
   */
  onDouble(_event?: T.PointerLike): void {
    input.onDouble(this);
  }

  // ---------------------------------------------------------------- finished sketches

  buildSketchObject(sketch: Drawn, at: PlaneFrame, options: SketchDrawOptions): Group {
    return buildSketchObject(this, sketch, at, options);
  }
  pickCurve(x: number, y: number): T.CurveOnShow | null {
    return pickCurve(this, x, y);
  }
  pickProfile(x: number, y: number): T.ProfileOnShow | null;
  pickProfile(x: number, y: number, sketch: string): number | null;
  /**
   * Callers see only the two signatures above: without a sketch they get a profile with its
   * details, with one just a number. Both may be null.
   */
  pickProfile(x: number, y: number, sketch?: string) {
    return pickProfile(this, x, y, sketch);
  }

  /** The point of a sketch's plane under the pointer, in the sketch's own coordinates. */
  pointOn(plane: PlaneFrame, x: number, y: number): Vec2 | null {
    // Works on the plane it is given, not on `this.plane`, so it also serves sketches that are not
    // open.
    return localAt({ plane, v: this.v }, x, y);
  }

  // ---------------------------------------------------------------- undo

  push(before?: string): void {
    // Has to come before the change, since without `before` it is the present state that gets
    // recorded. Pass `before` when the change has already been made and turned out to work.
    history.push(this, before);
  }
  undo(): void {
    history.undo(this);
  }
  redo(): void {
    history.redo(this);
  }
}
