// One edit of a form: the working cage, what is selected of it, its undo steps, previews and symmetry.
// It never writes the design.
import { Group, type Object3D } from 'three';
import { clearGroup } from '../../app/display/groups';
import { UndoStack } from '../../base/undo-stack';
import type { Vec3 } from '../../base/vec';
import {
  type Axis,
  cloneCage,
  commonNormal,
  extentOf,
  type FormCage,
  meanOf,
  newCage,
} from '../../engine/form/cage';
import { imagesOf, moveSymmetric, type Symmetry } from '../../engine/form/symmetry';
import { type DisplayMode, drawForm, drawSelection } from './display';
import { type FormHit, Picker, type Sight } from './picker';
import {
  distinct,
  twinFinder,
  edgesIn,
  type FormSelItem,
  indicesOf,
  type PickFilter,
  sameElement,
  verticesIn,
} from './selection';

export interface FormHooks {
  world: Object3D;
  sight(): Sight;
  /** The edges of the bodies on show, in straight pieces. */
  modelEdges(): [Vec3, Vec3][];
  toast(message: string): void;
  /** An undo step was taken. */
  onChange(): void;
  /** Around every change of the selection by the pointer. */
  beforeSel(): void;
  onSel(): void;
}

type Pointer = Pick<PointerEvent, 'clientX' | 'clientY' | 'shiftKey' | 'ctrlKey' | 'buttons'>;

/** A hand that clicks moves this many pixels. */
const STILL = 4;
const FROZEN_QUIET_MS = 4000;

export class FormSession {
  readonly group = new Group();
  cage = newCage();
  /** While a dialog previews a change: the cage without it. */
  base: FormCage | null = null;
  /** The preview has other edges than the base, so it is the base's that are picked and marked. */
  private picksBase = false;
  previewCage: FormCage | null = null;
  sel: FormSelItem[] = [];
  hover: FormHit | null = null;
  filter: PickFilter = 'auto';
  display: DisplayMode = 'smooth';
  edgePreview = false;
  /** It stays on from one form to the next. */
  symmetry: Symmetry = { mirror: null, circular: null };
  /** JSON texts of whole cages. */
  readonly history: string[] = [];
  readonly future: string[] = [];

  private readonly steps = new UndoStack<string>(
    { take: () => JSON.stringify(this.cage), restore: text => this.restore(text), limit: 60 },
    this.history,
    this.future,
  );
  private picker: Picker | null = null;
  private down: { x: number; y: number; adds: boolean; drag: boolean } | null = null;
  private saidFrozen = -Infinity;

  constructor(protected readonly H: FormHooks) {
    this.group.name = 'form';
    H.world.add(this.group);
  }

  enter(cage: FormCage): void {
    this.exit();
    this.cage = cloneCage(cage);
    this.display = 'smooth';
    this.render();
  }

  exit(): void {
    clearGroup(this.group);
    this.steps.clear();
    this.cage = newCage();
    this.sel = [];
    this.base = this.picker = this.hover = this.down = null;
  }

  // ---------- drawing

  private get pickable(): FormCage {
    return (this.picksBase && this.base) || this.cage;
  }

  render(): void {
    const smooth = drawForm(this.group, this.cage, this);
    const seeThrough = this.display !== 'smooth' || this.edgePreview;
    this.picker = new Picker(this.pickable, this.pickable === this.cage ? smooth : null, seeThrough);
    this.hover = null;
    this.renderSel();
  }

  renderSel(): void {
    drawSelection(this.group, this.pickable, this.sel, this.hover);
  }

  setDisplay(mode: DisplayMode): void {
    this.display = mode;
    this.render();
  }

  toggleEdgePreview(): void {
    this.edgePreview = !this.edgePreview;
    this.render();
    this.H.toast(
      this.edgePreview
        ? 'Edge preview on: the control cage shows over the smooth surface'
        : 'Edge preview off',
    );
  }

  // ---------- pointer and selection

  pick(x: number, y: number): FormHit | null {
    const hit = this.picker?.pick(this.H.sight(), x, y, this.filter) ?? null;
    // A face that only the preview has is gone with it.
    return hit?.kind === 'f' && this.base && hit.id >= this.base.faces.length ? null : hit;
  }

  onDown({ clientX: x, clientY: y, shiftKey, ctrlKey }: Pointer): void {
    this.down = { x, y, adds: shiftKey || ctrlKey, drag: false };
  }

  onMove({ clientX: x, clientY: y, buttons }: Pointer): void {
    if (buttons === 0) this.down = null; // the release was lost
    if (this.down && Math.hypot(x - this.down.x, y - this.down.y) > STILL) this.down.drag = true;
    if (this.down?.drag) return;
    const hit = this.pick(x, y);
    if (sameElement(hit, this.hover)) return;
    this.hover = hit;
    this.renderSel();
  }

  onUp({ clientX, clientY }: Pointer): void {
    const { down, sel } = this;
    this.down = null;
    if (!down || down.drag) return;
    const hit = this.pick(clientX, clientY);
    const items = hit ? [{ kind: hit.kind, id: hit.id } as FormSelItem] : [];
    const others = sel.filter(item => !sameElement(item, hit));
    if (!down.adds) this.select(items);
    else if (hit) this.select(others.length < sel.length ? others : [...sel, ...items]);
  }

  select(items: FormSelItem[]): void {
    this.H.beforeSel();
    this.sel = items;
    this.renderSel();
    this.H.onSel();
  }

  selFaces(): number[] {
    return indicesOf(this.sel, 'f');
  }

  selEdges(): string[] {
    return edgesIn(this.base ?? this.cage, this.sel);
  }

  /** The selection and what the symmetry pairs with it: tools that add or remove work on both. */
  withTwins(): FormSelItem[] {
    const images = imagesOf(this.symmetry);
    if (!images.length) return this.sel;
    const cage = this.base ?? this.cage;
    const twins = twinFinder(cage, cage);
    return distinct([...this.sel, ...images.flatMap(image => twins(this.sel, image))]);
  }

  twinnedFaces(): number[] {
    return indicesOf(this.withTwins(), 'f');
  }

  twinnedEdges(): string[] {
    return edgesIn(this.base ?? this.cage, this.withTwins());
  }

  /** Makes the twins follow whatever `move` does to the vertices. */
  moveWithTwins(cage: FormCage, move: (cage: FormCage) => unknown): void {
    const before = structuredClone(cage);
    move(cage);
    const moved = [...cage.verts.entries()].filter(([v, p]) => p.some((c, k) => c !== before.verts[v][k]));
    moveSymmetric(cage, before, new Map(moved), this.symmetry);
  }

  /** Without the frozen ones. */
  selVerts(): number[] {
    return this.unfrozen(verticesIn(this.base ?? this.cage, this.sel));
  }

  protected unfrozen(vertices: Iterable<number>): number[] {
    const frozen = new Set(this.cage.frozen);
    return [...vertices].filter(v => !frozen.has(v));
  }

  /** This and the normal are those before a preview: handles start there. */
  selCenter(): Vec3 | null {
    const points = this.selVerts().map(v => (this.base ?? this.cage).verts[v]);
    return points.length ? meanOf(points) : null;
  }

  selNormal(): Vec3 {
    return this.selFaces().length ? commonNormal(this.base ?? this.cage, this.selFaces()) : [0, 0, 1];
  }

  extent(axis: Axis): { min: number; max: number } {
    return extentOf(this.cage, axis);
  }

  // ---------- undo

  /** Before a change; or after one, with the cage as it was. */
  snapshot(before = this.cage): void {
    this.steps.push(JSON.stringify(before));
    this.H.onChange();
  }

  undo(): void {
    if (!this.steps.undo()) this.H.toast('Nothing to undo');
  }

  redo(): void {
    this.steps.redo();
  }

  private restore(text: string): void {
    this.cage = JSON.parse(text);
    this.base &&= JSON.parse(text);
    this.sel = [];
    this.render();
  }

  // ---------- previews

  beginPreview(picksBase = false): void {
    this.base = structuredClone(this.cage);
    this.picksBase = picksBase;
  }

  /** Each preview starts from the base, so they never add up. */
  preview(change?: (cage: FormCage, base: FormCage) => unknown): void {
    if (!this.base) return;
    this.cage = structuredClone(this.base);
    change?.(this.cage, this.base);
    this.render();
  }

  endPreview(): void {
    if (this.base) this.cage = this.base;
    this.base = null;
    this.filter = 'auto';
    this.render();
  }

  /** What the preview has moved becomes an undo step, and the new base. */
  keepMoves(): void {
    const { base, cage } = this;
    if (!base || JSON.stringify(base.verts) === JSON.stringify(cage.verts)) return;
    this.snapshot(base);
    this.beginPreview();
  }

  /** Previews the selected vertices at new places, with their twins. */
  applyTransform(move: (p: Vec3) => Vec3): void {
    const moving = this.selVerts();
    if (!moving.length && this.sel.length && Date.now() - this.saidFrozen >= FROZEN_QUIET_MS) {
      this.saidFrozen = Date.now();
      this.H.toast('Everything selected is frozen, so nothing moves — use Unfreeze first');
    }
    this.applyWeighted(new Map(moving.map(v => [v, 1])), move);
  }

  applyWeighted(weights: ReadonlyMap<number, number>, move: (p: Vec3, weight: number) => Vec3): void {
    this.preview((cage, base) => {
      const places = [...weights].map(([v, weight]) => [v, move(base.verts[v], weight)] as const);
      moveSymmetric(cage, base, new Map(places), this.symmetry);
    });
  }
}
