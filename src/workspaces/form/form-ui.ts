// The tools of the form editor. Each looks at the selection first and refuses before it takes its
// undo step, so that a refusal leaves none.
import { bevelEdges } from '../../engine/form/bevel';
import { type Axis, appendCage, type FormCage } from '../../engine/form/cage';
import { edgeRing, insertPoints, slideEdges } from '../../engine/form/edges';
import { bridgeFaces, extrudeFaces, subdivideFaces } from '../../engine/form/faces';
import {
  flattenVerts,
  interpolateVerts,
  smoothVerts,
  snapToSegments,
  straightenVerts,
} from '../../engine/form/fit';
import { edgeChains, holeFaces, nearestPairs, openEdges, unweldEdges } from '../../engine/form/open-edges';
import { pullToSurface, subdivide } from '../../engine/form/subdivide';
import { imagesOf, insertLoopSymmetric, mirrorCage, repeatAround } from '../../engine/form/symmetry';
import { compact, deleteFaces, weldGroups, weldSelected, weldVerts } from '../../engine/form/weld';
import {
  cornerKey,
  distinct,
  twinFinder,
  counted,
  type FormSelItem,
  indicesOf,
  keysOf,
  verticesIn,
} from './selection';
import { FormSession } from './session';

/** Beyond this, one redraw takes seconds and the window's memory. */
export const MOST_FACES = 100_000;
/**
 * The figure in the text is written out by hand and has to change together with MOST_FACES.
 */
export const TOO_MANY = 'That would give the form more than 100,000 faces — use fewer';

/**
 * Tools reach the cage by three routes. edit() runs a change once, for tools that have already
 * gathered the twins or need none. editEachSide() runs it again for each symmetric image, for
 * tools that join the picked things to each other. move() is for tools that shift vertices, and
 * leaves the twins to moveWithTwins(). Selection, symmetry, undo and drawing are shared with
 * FormSession.
 */
export class FormUI extends FormSession {
  /** One undo step. The selection is cleared unless one is given. */
  private edit<T>(change: (cage: FormCage) => T, sel: FormSelItem[] = []): T {
    // Comes first because a change may alter the cage in place, after which the old state could no
    // longer be kept.
    this.snapshot();
    const { wraps } = this.cage;
    const result = change(this.cage);
    // A change may put a new cage into this.cage, as subdivideSel() does. If that one has no
    // wraps, it takes over those read above; if it brings its own, they stay.
    if (wraps) this.cage.wraps ??= wraps;
    this.sel = sel;
    this.render();
    return result;
  }

  /** One undo step for a tool that joins the selected things to each other: once for every side. */
  private editEachSide(
    change: (cage: FormCage, sel: FormSelItem[], flips: boolean) => unknown,
    sel?: FormSelItem[],
  ): void {
    // The first change can renumber vertices and faces, so the twins are looked up with a copy of
    // the form from before the tool.
    const before = structuredClone(this.cage);
    this.edit(cage => {
      // edit() sets the new selection only after the whole change, so this.sel still holds the
      // user's picks here and in the loop.
      change(cage, this.sel, false);
      for (const image of imagesOf(this.symmetry)) {
        const twins = distinct(twinFinder(cage, before)(this.sel, image));
        // Skips an image on which some picks have no twin of their own, as joining only part of
        // them would make something else.
        if (twins.length === this.sel.length) change(cage, twins, image.flips);
      }
    }, sel);
  }

  private move(change: (cage: FormCage) => unknown): void {
    // The selection is handed back, since shifting vertices leaves their numbers as they were.
    this.edit(cage => this.moveWithTwins(cage, change), this.sel);
  }

  private say(message: string): void {
    this.H.toast(message);
  }

  /** Answers the index of the first face that was added. */
  addPrimitive(added: FormCage): number {
    // Read before the step: new faces go behind the old ones, so on a form with 6 faces the answer
    // is 6.
    const first = this.cage.faces.length;
    this.edit(cage => appendCage(cage, added));
    return first;
  }

  // ---------- faces

  extrude(distance: number): void {
    const faces = this.twinnedFaces();
    if (!faces.length) return void this.say('Select faces to extrude');
    this.edit(cage => extrudeFaces(cage, faces, distance), this.sel);
  }

  subdivideSel(): void {
    const faces = this.twinnedFaces();
    // Without selected faces the whole form is split, reckoned at four new faces for each old one:
    // 25,000 faces still pass, 25,001 do not.
    if (!faces.length && 4 * this.cage.faces.length > MOST_FACES) return void this.say(TOO_MANY);
    this.edit(cage => (this.cage = faces.length ? subdivideFaces(cage, faces) : subdivide(cage)));
  }

  uniform(): void {
    if (4 * this.cage.faces.length > MOST_FACES) return void this.say(TOO_MANY);
    this.edit(cage => {
      // The old vertices keep their numbers when the form is split, so the frozen list still fits
      // the new cage. The loop below then puts the frozen ones back where they were, as
      // subdivide() moves vertices.
      this.cage = { ...subdivide(cage), frozen: cage.frozen };
      for (const v of cage.frozen ?? []) this.cage.verts[v] = cage.verts[v];
    });
    this.say('Made uniform — every face split evenly');
  }

  erase(): void {
    const faces = this.twinnedFaces();
    if (!faces.length) return void this.say('Select faces to erase');
    this.edit(cage => deleteFaces(cage, faces));
  }

  deleteSelected(): void {
    // Only faces can be deleted. With vertices or edges alone selected, the form stays as it is
    // and the selection is dropped.
    if (this.selFaces().length) this.erase();
    else this.select([]);
  }

  bridge(): void {
    const faces = this.selFaces();
    if (faces.length !== 2) return void this.say('Select exactly two faces with the same number of sides');
    const [a, b] = faces.map(f => this.cage.faces[f]);
    if (a.length !== b.length) return void this.say('The two faces need the same number of sides');
    if (a.some(v => b.includes(v)))
      return void this.say('The two faces touch each other — select two that lie apart');
    this.editEachSide((cage, sel) => {
      // Taken from sel, not from the faces checked above, because on the other sides it holds
      // their twins.
      const [near, far] = indicesOf(sel, 'f');
      compact(bridgeFaces(cage, near, far)!);
    });
  }

  makeFace(): void {
    const corners = indicesOf(this.sel, 'v');
    if (corners.length < 3) return void this.say('Pick 3 or more vertices, in order around the new face');
    if (new Set(corners).size < corners.length) return void this.say('Each vertex only once');
    // Serves twice: it is the number the new face will get, for the selection, and the point from
    // which faces made in this step are compared.
    const first = this.cage.faces.length;
    this.editEachSide(
      (cage, sel, flips) => {
        const face = indicesOf(sel, 'v');
        const made = cage.faces.slice(first).map(cornerKey);
        // A face that lies across the mirror plane can have itself as its twin, and must not be
        // added twice. A mirrored side reverses the order of corners, so the face is turned back
        // to look the right way.
        if (!made.includes(cornerKey(face))) cage.faces.push(flips ? face.reverse() : face);
      },
      [{ kind: 'f', id: first }],
    );
  }

  fillHole(): void {
    if (!openEdges(this.cage).length) return void this.say('The form has no open edges');
    const chosen = this.unfrozen(verticesIn(this.cage, this.withTwins()));
    // With nothing selected every hole is filled; otherwise those with a chosen vertex on their
    // rim. On an open cylinder v9 closes one end, while the middle vertex of a sheet touches no
    // hole and is refused.
    const faces = holeFaces(this.cage).filter(face => !chosen.length || face.some(v => chosen.includes(v)));
    if (!faces.length) return void this.say('Select an edge of the hole to fill');
    this.edit(cage => cage.faces.push(...faces));
  }

  // ---------- edges

  crease(on: boolean): void {
    const keys = new Set(this.twinnedEdges());
    if (!keys.size) return void this.say('Select edges (or faces) to crease');
    this.edit(cage => {
      // Going through a Set keeps an edge that is creased already from being listed twice.
      cage.creases = on
        ? [...new Set([...cage.creases, ...keys])]
        : cage.creases.filter(key => !keys.has(key));
    }, this.sel);
  }

  /**
   * Only the first selected edge counts, unless the caller names one, since a single edge settles
   * the ring that the loop crosses.
   */
  insertEdge(t = 0.5, key: string | undefined = keysOf(this.sel)[0]): void {
    if (!key) return void this.say('Select an edge: the loop goes across its ring');
    this.edit(cage => insertLoopSymmetric(cage, key, t, this.symmetry));
  }

  previewInsertEdge(t: number): void {
    const [key] = keysOf(this.sel);
    // Makes the same call as insertEdge(), with the same edge and symmetry, so that the preview
    // agrees with the step. Without a selected edge the change does nothing.
    this.preview(cage => key && insertLoopSymmetric(cage, key, t, this.symmetry));
  }

  bevel(width = 1): void {
    const keys = this.twinnedEdges();
    if (!keys.length) return void this.say('Select edges to bevel');
    this.edit(cage => bevelEdges(cage, keys, width));
  }

  slide(t = 0.25): void {
    // The picked edges without their twins, unlike bevel(), because move() sees to the other sides
    // itself.
    const keys = this.selEdges();
    if (!keys.length) return void this.say('Select edges to slide');
    this.move(cage => slideEdges(cage, keys, t));
  }

  selectRing(): void {
    const [key] = keysOf(this.sel);
    if (key) this.select(edgeRing(this.cage, key).map(id => ({ kind: 'e', id })));
  }

  insertPoint(): void {
    // Faces do not stand for their edges here, as they do in crease(). Twins are counted in the
    // message, so one picked edge can report 2 points.
    const keys = keysOf(this.withTwins());
    if (!keys.length) return void this.say('Select one or more edges');
    this.edit(cage => insertPoints(cage, keys));
    this.say(`Inserted ${counted(keys.length, 'point')}`);
  }

  unweld(): void {
    const keys = keysOf(this.withTwins());
    if (!keys.length) return void this.say('Select edges to unweld');
    const opened = this.edit(cage => unweldEdges(cage, keys));
    if (opened) this.say(`Unwelded ${counted(opened, 'edge')} — the faces can now be pulled apart`);
    else this.say('Those edges are already open');
  }

  mergeEdges(): void {
    const keys = keysOf(this.sel);
    if (keys.length < 2) return void this.say('Select open edges on both sides (the same number on each)');
    const [first, second, third] = edgeChains(keys);
    if (!second || third) return void this.say('Select two separate open edge chains');
    // Lengths are in vertices, one more than the edges of an open chain: e1_3 against e6_8 e8_10
    // is 2 against 3.
    if (first.length !== second.length)
      return void this.say(
        `The two sides need the same number of vertices (${first.length} vs ${second.length})`,
      );
    this.editEachSide((cage, sel) => {
      const [one, other] = edgeChains(keysOf(sel));
      // On another side the twins may run together into one chain. Then other is undefined, the
      // lengths differ and that side is left alone.
      if (one.length === other?.length) weldGroups(cage, nearestPairs(cage, one, other));
    });
    this.say(`Merged ${first.length} vertex pairs`);
  }

  // ---------- vertices

  private fit(least: number, refusal: string, move: (cage: FormCage, vertices: number[]) => unknown): void {
    // An edge brings both its ends, so e0_1 alone gives 2 and falls short of the 3 that
    // straighten() and flatten() ask for.
    const vertices = this.selVerts();
    if (vertices.length < least) return void this.say(refusal);
    this.move(cage => move(cage, vertices));
  }

  pull(): void {
    this.fit(1, 'Select vertices, edges or faces to pull onto the surface', pullToSurface);
  }

  straighten(): void {
    this.fit(3, 'Select at least three vertices (or a run of edges)', straightenVerts);
  }

  flatten(): void {
    this.fit(3, 'Select at least three vertices (or a face)', flattenVerts);
  }

  private selectedOrAll(): number[] {
    // Asks whether anything is selected, not whether vertices came of it, so a selection that
    // yields none does not spread the tool to the whole form.
    return this.sel.length ? this.selVerts() : this.unfrozen(this.cage.verts.keys());
  }

  smooth(): void {
    const vertices = this.selectedOrAll();
    this.move(cage => smoothVerts(cage, vertices));
    this.say(`Smoothed ${vertices.length} vertices. Run it again for more.`);
  }

  interpolate(): void {
    this.move(cage => interpolateVerts(cage, this.selectedOrAll()));
    this.say('The surface now passes through the control points');
  }

  matchToModel(): void {
    const vertices = this.selVerts();
    if (!vertices.length) return void this.say('Select the open edges (or vertices) to match');
    // The host gives these in the form's own coordinates, so they can be compared with the cage's
    // vertices directly.
    const segments = this.H.modelEdges();
    if (!segments.length) return void this.say('There are no model edges to match to');
    this.move(cage => snapToSegments(cage, vertices, segments));
    this.say(`Matched ${vertices.length} vertices to the model edges`);
  }

  weld(): void {
    const vertices = indicesOf(this.sel, 'v');
    if (vertices.length < 2) return void this.say('Select two or more vertices to weld');
    // Each side is welded separately, so the picks and their twins do not all collapse into one
    // point.
    this.editEachSide((cage, sel) => weldSelected(cage, indicesOf(sel, 'v')));
  }

  repair(): void {
    const before = this.cage.verts.length;
    // Vertices 0.00001 apart become one, being within 0.0001. Removing vertices shifts the numbers
    // of later ones, so the list of frozen numbers would no longer fit and is emptied.
    this.edit(cage => (compact(weldVerts(cage, 1e-4)).frozen = []));
    this.say(`Repaired — ${before - this.cage.verts.length} duplicate or loose vertices removed`);
  }

  freeze(): void {
    // Leaving out what is frozen already keeps the list free of duplicates and the message to
    // newly frozen vertices.
    const vertices = this.unfrozen(verticesIn(this.cage, this.withTwins()));
    if (!vertices.length) return void this.say('Select vertices, edges or faces to freeze');
    this.edit(cage => (cage.frozen = [...(cage.frozen ?? []), ...vertices]), this.sel);
    this.say(`Froze ${vertices.length} vertices`);
  }

  unfreeze(): void {
    const frozen = this.cage.frozen ?? [];
    // With nothing selected, everything frozen is released. Chosen vertices that were not frozen
    // do no harm, as the message counts by how much the list shrank.
    const chosen = new Set(this.sel.length ? verticesIn(this.cage, this.withTwins()) : frozen);
    const left = frozen.filter(v => !chosen.has(v));
    this.edit(cage => (cage.frozen = left), this.sel);
    this.say(`Unfroze ${frozen.length - left.length} vertices`);
  }

  // ---------- symmetry

  /** Faces that fall on each other are dropped: of a form that is its own copy, all of them. */
  private addCopies(add: (cage: FormCage) => FormCage): boolean {
    // Worked out on a copy, so that the form is untouched if the result is refused.
    const whole = add(structuredClone(this.cage));
    const vanishes = this.cage.faces.length > 0 && !whole.faces.length;
    if (vanishes) this.say('The copy would lie exactly on the form — choose another plane or axis');
    else this.edit(() => (this.cage = whole));
    return !vanishes;
  }

  /** `internal` makes later edits repeat on the other side. */
  mirror(axis: Axis, at = 0, internal = false): void {
    const { min, max } = this.extent(axis);
    // Merely touching the plane is not crossing it. A box from 4 to 6 mirrored at 4 is copied and
    // welded, while a sheet from -20 to 20 mirrored at 0 gets no copy, only the symmetry. Without
    // internal the copy is made and the symmetry stays as it was.
    if (internal && min < at - 1e-6 && max > at + 1e-6)
      this.say('Symmetry on — the form crosses the mirror plane, so each edit now mirrors to the other side');
    else if (this.addCopies(cage => mirrorCage(cage, axis, at)) && internal)
      this.say('Mirrored and welded — edits on one side now mirror to the other');
    else return;
    this.symmetry.mirror = { axis, at };
  }

  circular(count: number, axis: Axis = 'z'): void {
    // An empty form counts as one face, so that the number of copies is limited there, too. A box
    // with 6 faces may have 16,666 copies, but not 16,667.
    if (count * (this.cage.faces.length || 1) > MOST_FACES) this.say(TOO_MANY);
    else this.addCopies(cage => repeatAround(cage, count, axis));
  }

  circularInternal(quantity: number | string, axis: Axis = 'z'): void {
    // Takes typed text as well: '3' gives 3, while 0 or text that is no number gives 4, and 1 is
    // raised to 2.
    const count = Math.max(2, Math.round(Number(quantity) || 4));
    if (count * (this.cage.faces.length || 1) > MOST_FACES) return void this.say(TOO_MANY);
    const whole = repeatAround(structuredClone(this.cage), count, axis);
    // A form that repeats about the axis already needs no copies, and would vanish under them.
    if (whole.faces.length) this.edit(() => (this.cage = whole));
    // Set even if no copies were added, since a form that repeats already still needs its later
    // edits repeated.
    this.symmetry.circular = { axis, count };
    this.say(`Circular symmetry on — edits repeat around ${axis.toUpperCase()} ${count} times`);
  }

  clearSymmetry(): void {
    // Read before the symmetry is replaced, so that the message can tell whether there was one.
    // The cage does not change, so no undo step is taken.
    const was = this.symmetry.mirror || this.symmetry.circular;
    this.symmetry = { mirror: null, circular: null };
    this.say(was ? 'Symmetry cleared — each side now edits on its own' : 'This form has no symmetry');
  }
}
