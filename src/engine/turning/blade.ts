// Plunges of a blade: grooves and parting off. Its position is its front edge.
import { roundTo } from '../../base/numbers';
import { pullOut, type Turn, type Turning } from './path';
import { at, BORE, findGrooves, highest } from './profile';
import { usualSize } from '../cam/usual';

const widthOf = ({ tool }: Turning) => (tool.dia > 0 ? tool.dia : 3);

/** Pecks back off a little to break the chip. */
function plunge({ op, path, safeX, safeZ }: Turning, z: number, from: number, to: number): void {
  const peck = op.peckDepth || 0;
  if (!path.moves.length) path.rapid(safeX, safeZ);
  path.rapid(safeX, path.moves.at(-1)!.z);
  path.rapid(safeX, z);
  path.rapid(from, z);
  if (peck > 0)
    for (let r = from - Math.max(0.01, peck); r > to + 1e-9; r -= Math.max(0.01, peck)) {
      path.cut(r, z);
      path.cut(r + Math.min(0.5, peck / 2), z);
    }
  path.cut(to, z);
  path.cut(from, z);
}

export const parting: Turn = turning => {
  const { P, zMin, rStock } = turning;
  const bore = at(P, zMin + 0.01, BORE);
  const to = bore > 0 ? Math.max(0, bore - 0.5) : -0.3;
  plunge(turning, zMin, rStock + 1, to);
  pullOut(turning);
  return { passes: 1, at: zMin, to };
};

export const singleGroove: Turn = turning => {
  const { op, tool, P, zMin, zMax } = turning;
  const width = widthOf(turning);
  const z = zMax - Math.max(0, op.position || 0);
  const top = highest(P, z - width, z);
  const to =
    op.diameter == null ? top - Math.max(0, op.depth || usualSize(op, tool, 'depth')) : op.diameter / 2;
  if (!(to >= 0)) throw new Error('The groove would go past the centre of the part');
  if (z - width < zMin - 1e-6) throw new Error('That position is past the back of the part');
  if (to >= top)
    throw new Error(`The part is only Ø${roundTo(2 * top, 2)} mm there, so the groove would cut nothing`);
  plunge(turning, z, top + 1, to);
  pullOut(turning);
  return { passes: 1, at: z, to };
};

interface Plunge {
  back: number;
  front: number;
  radius: number;
}

/** How high the steps are that straight plunges leave on the slopes and rounds of grooves. */
function stepsLeft({ P }: Turning, plunges: Plunge[]): number {
  // Just beside the end of a plunge its neighbour's step is highest.
  const ends = plunges.flatMap(({ back, front }) => [back, front]).flatMap(z => [z - 1e-5, z + 1e-5]);
  const places = [...P.map(([z]) => z), ...ends];
  return Math.max(
    ...places.map(z => {
      const radii = plunges.filter(({ back, front }) => z > back && z < front).map(({ radius }) => radius);
      return radii.length ? Math.min(...radii) - at(P, z) : 0;
    }),
  );
}

export const grooving: Turn = turning => {
  const width = widthOf(turning);
  const grooves = findGrooves(turning.P);
  if (!grooves.length) throw new Error('No groove was found on the outside of this part');
  const plunges: Plunge[] = [];
  for (const { z0, z1, top } of grooves) {
    if (z1 - z0 < width - 0.05)
      throw new Error(
        `A groove on this part is ${roundTo(z1 - z0, 2)} mm wide, narrower than the ${width} mm blade. Use a narrower blade.`,
      );
    const places: number[] = [];
    for (let z = z1; z > z0 + width + 1e-6; z -= Math.max(0.05, 0.8 * width)) places.push(z);
    for (const z of [...places, z0 + width]) {
      const radius = highest(turning.P, z - width, Math.min(z, z1));
      plunge(turning, z, top + 1, radius);
      plunges.push({ back: z - width, front: z, radius });
    }
  }
  pullOut(turning);
  const steps = roundTo(stepsLeft(turning, plunges), 1);
  return {
    passes: plunges.length,
    grooves: grooves.length,
    ...(steps > turning.tool.cornerR && {
      warning: `The blade goes straight in, so the slopes and rounds of a groove keep steps of up to ${steps} mm. A narrower blade leaves smaller ones`,
    }),
  };
};
