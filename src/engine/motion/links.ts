// Motion links: how one joint drives another through a ratio, gears, a rack, a screw or a cam.
import { roundTo } from '../../base/numbers';
import { dot, len, m4Pt, m4Rot, norm, scale, squareTo, sub, type Vec3 } from '../../base/vec';
import type { DatumAxis } from '../kernel/types';
import { slides, turns } from './kinds';
import type { Drive, MotionLink } from './types';

export const LINKS: Record<MotionLink['kind'], string> = {
  ratio: 'Ratio',
  gear: 'Gear (teeth)',
  rack: 'Rack and Pinion',
  screw: 'Screw (lead)',
  cam: 'Cam and Follower',
};

const BOTH = 'one joint that turns and one that slides';
/** The joints that each kind can link. Between others it would move nothing. */
const NEEDS: typeof LINKS = {
  ratio: 'two joints that both turn or both slide — else choose Rack and Pinion or Screw',
  gear: 'two joints that turn',
  rack: BOTH,
  screw: BOTH,
  cam: 'a joint that turns, and one that slides as the follower',
};

/** Why a link would move nothing between joints of these kinds; empty when it moves something. */
export function whyStill(
  { kind, from }: Pick<MotionLink, 'kind' | 'from'>,
  [one, two]: [string, string],
  choose = 'choose that',
): string {
  const needs = `${LINKS[kind]} needs ${NEEDS[kind]}`;
  const turnsOther = turns(one) && slides(two);
  if (kind === 'cam') return turnsOther ? '' : needs;
  if (kind === 'rack' || kind === 'screw') {
    const slidesOther = slides(one) && turns(two);
    if (from === 'dist' ? slidesOther : turnsOther) return '';
    const other = slidesOther ? 'Sliding part' : 'Rotating part';
    return turnsOther || slidesOther
      ? `Joint 1 is the ${other} here: ${choose}, or change the joints`
      : needs;
  }
  return (turns(one) && turns(two)) || (kind === 'ratio' && slides(one) && slides(two)) ? '' : needs;
}

/** Gears are built with whole teeth, whatever a parameter gives. */
const teeth = (count?: number): number => Math.max(1, Math.round(count || 1));

/** The drive of joint 2 for a drive of joint 1. */
export function linkValue(
  link: Omit<MotionLink, 'id' | 'j1' | 'j2'>,
  { angle = 0, dist = 0 }: Partial<Drive>,
): Drive {
  const sign = link.reverse ? -1 : 1;
  const travelling = (mmPerTurn: number): Drive =>
    link.from === 'dist'
      ? { angle: (sign * dist * 360) / mmPerTurn, dist: 0 }
      : { angle: 0, dist: (sign * angle * mmPerTurn) / 360 };
  switch (link.kind) {
    case 'gear':
      return { angle: angle * sign * (link.internal ? 1 : -1) * (teeth(link.z1) / teeth(link.z2)), dist: 0 };
    case 'rack':
      return travelling(Math.PI * (link.pitchDia || 1));
    case 'screw':
      return travelling(link.lead || 1);
    case 'cam':
      return { angle: 0, dist: sign * liftAt(link.table ?? [], angle) };
    default: {
      const ratio = sign * (link.ratio || 1);
      return { angle: angle * ratio, dist: dist * ratio };
    }
  }
}

function liftAt(table: number[], angle: number): number {
  const n = table.length;
  if (!n) return 0;
  const place = ((((angle % 360) + 360) % 360) * n) / 360;
  const i = Math.floor(place);
  return table[i % n] + (table[(i + 1) % n] - table[i % n]) * (place - i);
}

/**
 * The lift of a flat-faced follower at each degree of the cam, counted from its place at 0°.
 * `meshes` hold the cam's points, three numbers each.
 */
export function camLifts(cam: DatumAxis, follower: DatumAxis, meshes: ArrayLike<number>[]): number[] {
  const a = norm(cam.d);
  const apart = sub(follower.o, cam.o);
  const across = sub(apart, scale(a, dot(apart, a)));
  const u = len(across) < 1e-9 ? squareTo(a) : norm(across);
  const heights = Array.from({ length: 360 }, (_, k) => {
    const towards = m4Pt(m4Rot(-k, [0, 0, 0], a), u);
    return reach(meshes, towards) - dot(cam.o, towards);
  });
  const sign = dot(u, follower.d) < 0 ? -1 : 1;
  return heights.map(h => roundTo((h - heights[0]) * sign, 4));
}

function reach(meshes: ArrayLike<number>[], [x, y, z]: Vec3): number {
  let most = -Infinity;
  for (const p of meshes)
    for (let i = 0; i < p.length; i += 3) most = Math.max(most, p[i] * x + p[i + 1] * y + p[i + 2] * z);
  return most;
}
