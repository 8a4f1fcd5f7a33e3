// How deep a tool goes in a hole: where the hole ends in air, right through, and up to what lies behind.
import { roundTo } from '../../../base/numbers';
import { exitOf, openHoles, sameAxis } from './holes';
import { tubesOf } from './tube';
import { tipHeight, toolRadius } from '../tools';
import type { CamTool, MachiningContext, RecognizedHole } from '../types';

/** A tool that comes out of a hole goes on for this, if there is room. */
export const OUT = 0.5;
/** Kept from the far wall of a cavity. */
const CLEAR = 0.1;
const NEAR = 0.05;

export interface Depth {
  hole: RecognizedHole;
  bottom: number;
  /** What lies behind the hole kept the tool from going through as far as it should. */
  stopped: boolean;
}

/** A screw's head sits on the floor of a hole that goes on narrower. */
export const isSeat = (ctx: MachiningContext) => {
  const holes = openHoles(ctx);
  return (hole: RecognizedHole): boolean =>
    holes.some(other => sameAxis(hole, other) && other.dia < hole.dia && other.top < hole.bottom + NEAR);
};

export const endsInAir = ({ end, through }: RecognizedHole): boolean => (end ? end !== 'metal' : through);

/** `past` is how far the tool goes beyond a hole's end, its point not counted. */
export function depthsOf(
  ctx: MachiningContext,
  holes: RecognizedHole[],
  tool: CamTool,
  past: number,
  out = OUT,
): Depth[] {
  const tip = tipHeight(tool);
  const sitsOn = isSeat(ctx);
  const tubes = tubesOf(
    ctx.bodies.map(({ mesh }) => mesh),
    holes,
  );
  return holes.map((hole, i): Depth => {
    const whole = hole.bottom - tip;
    const rest = () => tubes[i].restUnder(hole.bottom, tip / toolRadius(tool), toolRadius(tool));
    if (hole.end === 'cavity') {
      const wall = rest();
      if (wall > whole - past + NEAR) return { hole, bottom: wall + CLEAR, stopped: true };
      const further = wall < whole - past - 2 * out ? out : 0;
      return { hole, bottom: whole - past - further, stopped: false };
    }
    if (endsInAir(hole)) return { hole, bottom: exitOf(ctx, hole) - tip - past - out, stopped: false };
    // A flat floor stops the tip. The point that a hole is modelled with is drilled too, and so is the air where a
    // cavity has taken a part of the floor.
    const isLevel = hole.end !== 'metal' || (tubes[i].hasFloor(hole.bottom) && sitsOn(hole));
    const bottom = isLevel ? hole.bottom : Math.max(whole, rest());
    return { hole, bottom: bottom - past, stopped: false };
  });
}

export function stoppedWarning(depths: Depth[]): string | undefined {
  const first = depths.find(({ stopped }) => stopped);
  return (
    first &&
    `A hole of Ø${roundTo(first.hole.dia, 2)} mm ends in a cavity with little room: the tool stops at the far wall, before it is as far through as it should be`
  );
}
