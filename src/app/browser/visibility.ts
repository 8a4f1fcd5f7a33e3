// What the eyes of the tree do. They never change the design, only what the view shows of it.
import { displayBodies } from '../display/bodies';
import { displayPlanes } from '../display/datums';
import { refreshOverlay } from '../display/overlay';
import { displaySketches } from '../display/sketches';
import { displayFaceGroups, drawBrowser } from '../document/hooks';
import type { HiddenThings } from '../document/types';
import { doneAside } from '../document/undo';
import { A } from '../state';
import type { Row } from './row';

export function showAgain(): void {
  doneAside();
  displayBodies();
  displaySketches();
  displayPlanes();
  displayFaceGroups();
  drawBrowser();
  refreshOverlay();
}

type Eye = NonNullable<Row['eye']>;
type Kind = keyof HiddenThings;

const allHidden = (kind: Kind, ids: string[]) => ids.length > 0 && ids.every(id => A.hidden[kind].has(id));

function setHidden(kind: Kind, ids: string[], hidden: boolean): void {
  for (const id of ids) {
    if (hidden) A.hidden[kind].add(id);
    else A.hidden[kind].delete(id);
  }
}

/** Shows all when all are hidden, else hides all. `about` are the things that the eye looks hidden for. */
export const eyeOf = (kind: Kind, ids: string[], about = ids, then?: (hidden: boolean) => void): Eye => ({
  hidden: allHidden(kind, about),
  flip() {
    const hidden = !allHidden(kind, ids);
    setHidden(kind, ids, hidden);
    then?.(hidden);
    showAgain();
  },
});

/** The menu of object visibility has a switch for the same. */
export function hideSketches(hidden: boolean): void {
  A.hideAllSketches = hidden;
  A.vis.sketches = !hidden;
}

export const rootEye = (): Eye => ({
  hidden: A.hideAll,
  flip() {
    A.hideAll = !A.hideAll;
    const bodies = A.result.bodies.map(body => body.key);
    setHidden('bodies', bodies, A.hideAll);
    hideSketches(A.hideAll);
    showAgain();
  },
});

export const sketchesEye = (): Eye => ({
  hidden: A.hideAllSketches,
  flip() {
    hideSketches(!A.hideAllSketches);
    showAgain();
  },
});

/** The set stays the same one: scripts hold on to it. */
function hideOnly(keys: string[]): void {
  A.hidden.bodies.clear();
  setHidden('bodies', keys, true);
}

/** Shows these bodies alone, until `unisolate` brings back what was shown before. */
export function isolate(keys: string[]): void {
  A.isolated = { prev: new Set(A.hidden.bodies) };
  hideOnly(A.result.bodies.map(body => body.key).filter(key => !keys.includes(key)));
  showAgain();
}

export function unisolate(): void {
  if (A.isolated) hideOnly([...A.isolated.prev]);
  A.isolated = null;
  showAgain();
}

export function showEverything(): void {
  for (const things of Object.values(A.hidden)) things.clear();
  A.isolated = null;
  A.hideAll = false;
  hideSketches(false);
  showAgain();
}
