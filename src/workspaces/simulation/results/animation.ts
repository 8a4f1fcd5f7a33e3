// The deformation grows and shrinks again, until it is stopped.
import { deform } from './draw';

const ONE_WAY_MS = 1600;
let frame: number | null = null;

export const isAnimating = (): boolean => frame !== null;

export function simStartAnim(): void {
  if (isAnimating()) return;
  const begun = performance.now();
  const next = () => {
    deform(1 - Math.abs(1 - (((performance.now() - begun) / ONE_WAY_MS) % 2)));
    frame = requestAnimationFrame(next);
  };
  next();
}

export function simStopAnim(): void {
  if (frame === null) return;
  cancelAnimationFrame(frame);
  frame = null;
  deform(1);
}
