// The view of an empty design shows the whole grid, which is meant for larger things than most first parts.
import { A } from '../state';

/** Millimetres per pixel. */
const FIRST_PART = 0.3;

/** How far the camera is to be from what it looks at. */
export function workDistance(): number {
  const v = A.viewer!;
  const near = A.features.length ? 1 : Math.min(1, FIRST_PART / v.pixelSize());
  return near * v.camera.position.distanceTo(v.target);
}

/** Brings an empty design close enough to see its first part being made. */
export function comeClose(): void {
  const v = A.viewer;
  if (!v || A.features.length || v.pixelSize() <= FIRST_PART) return;
  const { dir, up, target } = v.seenFrom();
  v.animateTo(dir, up, target, workDistance());
}
