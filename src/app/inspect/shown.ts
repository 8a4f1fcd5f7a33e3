// The bodies that an inspection is about, and the marks that it leaves in the view.
import type { Triangles } from '../../engine/inspect/ray-tree';
import { moved } from '../../engine/kernel/occt';
import type { BodyRecord } from '../../engine/kernel/types';
import type { DisplayedBody } from '../../viewer/types';
import { ride, type Viewer } from '../../viewer';
import { displayedBody } from '../display/displayed-body';
import { clearGroup } from '../display/groups';
import { selectedBodies } from '../selection/bodies';
import { A } from '../state';
import './state';

/** Those that the selection names, else the others. */
export function selectedOr(others: BodyRecord[]): BodyRecord[] {
  const keys = selectedBodies();
  return keys.length ? A.result.bodies.filter(body => keys.includes(body.key)) : others;
}

/** A driven part is where it is shown. */
export function asSeen(body: BodyRecord): BodyRecord {
  const away = displayedBody(body.key)?.away;
  return away ? { ...body, shape: moved(body.shape, away) } : body;
}

export const shownBodies = (): DisplayedBody[] => A.viewer.bodies.filter(body => body.mesh.visible);

export const trianglesOf = ({ mesh: { geometry } }: DisplayedBody): Triangles => ({
  pos: geometry.getAttribute('position').array,
  idx: geometry.index!.array,
});

type Tag = 'iso' | 'comb' | 'com' | 'interf' | 'dfm';
type Mark = Viewer['overlay']['children'][number];

/** Puts marks in place of those of their kind. */
export function setMarks(tag: Tag, marks: Mark[] = []): void {
  if (!A.viewer) return;
  clearGroup(A.viewer.overlay, tags => tags[tag]);
  for (const mark of marks) {
    mark.userData[tag] = true;
    A.viewer.overlay.add(mark);
  }
}

/** Marks that belong to bodies go along when those are driven. */
export function markBodies(tag: Tag, marks: { on: string; mark: Mark }[]): void {
  setMarks(
    tag,
    marks.map(({ mark }) => mark),
  );
  for (const { on, mark } of marks) ride(displayedBody(on), mark);
}
