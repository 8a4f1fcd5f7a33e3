// Beside the middle of a bore, a shaft or a slot a section shows it too narrow, and a hand never hits the middle.
import { dot as dot3, type Vec2 } from '../../base/vec';
import { dot, mul, perp, sub, unit } from '../../base/vec2';
import { type ModelEdge, toModel, toView } from '../hlr';
import type { Sheet } from './sheet';
import type { DrawingView } from './types';

/** What is level, or round, is meant from so many times as far as a line has to be hit. */
export const WIDE = 3;

/** How far aside the section line from `a` to `b` was meant; `near` is how near a line has to be hit. */
export function toMiddle(sheet: Sheet, v: DrawingView, [a, b]: [Vec2, Vec2], near: number): Vec2 {
  const frame = sheet.frame(v);
  const across = perp(unit(sub(b, a)));
  const normal = toModel({ ...frame, center: [0, 0, 0] }, across);
  const beside = (p: Vec2) => dot(across, sub(p, a));
  // A line across a slot may meet neither of its round ends.
  const isCut = ({ pts }: ModelEdge) => {
    const ends = pts.map(p => beside(toView(frame, p)));
    return Math.min(...ends) < 0 && Math.max(...ends) > 0;
  };
  const rounds = sheet.bodies(v).flatMap(({ edges = [] }) =>
    edges.flatMap(edge => {
      const round = edge.arc ?? edge.rim;
      if (!round || Math.abs(dot3(round.n, normal)) > 1e-6) return [];
      if (!round.closed && (round.sweep < 3 || !isCut(edge))) return [];
      const reach = Math.max(near, Math.min(round.r, WIDE * near));
      return [{ off: beside(toView(frame, round.o)), reach }];
    }),
  );
  const { circles, mids } = sheet.geom(v);
  const others = [circles.map(({ c }) => c), mids].map(all =>
    all.map(p => ({ off: beside(p), reach: near })),
  );
  const [meant] = [rounds, ...others].flatMap(all =>
    all
      .filter(({ off, reach }) => Math.abs(off) < reach)
      .sort((one, other) => Math.abs(one.off) - Math.abs(other.off)),
  );
  return mul(across, meant?.off ?? 0);
}
