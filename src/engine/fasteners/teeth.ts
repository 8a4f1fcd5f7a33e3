// Outlines of spur gears and racks with full-depth involute teeth: addendum 1 module, dedendum 1.25.
import { inSteps, toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { dist, polar, TAU } from '../../base/vec2';

const DEDENDUM = 1.25;
const FLANK_STEPS = 8;
const MOST_TEETH = 500;

function checkCount(teeth: number): void {
  if (teeth > MOST_TEETH) throw new Error(`That would be ${teeth} teeth (${MOST_TEETH} at most)`);
}

/** The module of a size such as "m1.5". */
export const moduleOf = (size: string): number => Number(size.replace(/^m/, ''));

const FEWEST_TEETH = 6;

/** How many teeth a gear is built with, whatever a parameter gives. */
export const teethOf = (given?: number): number => Math.max(FEWEST_TEETH, Math.round(Number(given) || 20));

const involute = (angle: number): number => Math.tan(angle) - angle;

/** The closed outline of a gear, counter-clockwise, its first tooth centred on +X. */
export function gearPoints(module: number, teeth: number, pressureAngle = 20): Vec2[] {
  checkCount(teeth);
  const alpha = toRadians(pressureAngle);
  const pitch = (module * teeth) / 2;
  const base = pitch * Math.cos(alpha);
  const tip = pitch + module;
  const root = Math.max(0.2 * module, pitch - DEDENDUM * module);
  const halfTooth = (r: number) =>
    Math.PI / (2 * teeth) + involute(alpha) - involute(Math.acos(Math.min(1, base / r)));

  // There is no involute inside the base circle: from there the flank runs straight to the root.
  const foot = Math.max(base, root);
  const halfGap = Math.PI / teeth - halfTooth(foot);
  const side = [
    [root, halfTooth(foot) + halfGap / 2],
    ...(root < base ? [[root, halfTooth(foot)]] : []),
    ...inSteps(FLANK_STEPS)
      .map(t => foot + (tip - foot) * t)
      .map(r => [r, halfTooth(r)]),
  ];
  const tooth = [...side.map(([r, angle]) => [r, -angle]), ...[...side].reverse()];
  const points = Array.from({ length: teeth }, (_, i) =>
    tooth.map(([r, angle]) => polar([0, 0], r, (TAU * i) / teeth + angle)),
  ).flat();
  return points.filter((p, i) => !i || dist(p, points[i - 1]) >= 1e-6);
}

/** The side of a rack from x = 0 to its length, with the tips on y = 0. `height` counts from the pitch line. */
export function rackPoints(module: number, length: number, height: number): Vec2[] {
  const pitch = Math.PI * module;
  const teeth = Math.floor(length / pitch);
  checkCount(teeth);
  const slope = Math.tan(toRadians(20));
  const floor = -(1 + DEDENDUM) * module;
  const bottom = -module - height;
  if (bottom >= floor) throw new Error('The rack is too low for its teeth');
  const atFoot = pitch / 4 + DEDENDUM * module * slope;
  const atTip = pitch / 4 - module * slope;
  const points: Vec2[] = [
    [0, bottom],
    [length, bottom],
    [length, floor],
  ];
  for (let i = teeth - 1; i >= 0; i--) {
    const c = (i + 0.5) * pitch;
    points.push([c + atFoot, floor], [c + atTip, 0], [c - atTip, 0], [c - atFoot, floor]);
  }
  return [...points, [0, floor]];
}
