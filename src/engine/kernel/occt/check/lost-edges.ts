// Where a round face ends at the line at which its surface closes, the kernel now and then loses that edge. The face still
// shows rightly and passes the kernel's own check, but it is measured wrongly, and other programs find a gap there.
import type { KernelShape } from '../../types';
import { curveOnFace, parameterRange, surfaceType, visit } from '../shape';
import { attempt, oc, scoped } from '../runtime';

/** Whether the outline of a face ends elsewhere on its surface than it began. */
export function lacksEdge(face: KernelShape): boolean {
  const rest = SIMPLE.includes(surfaceType(face)) ? null : attempt(() => wayAround(face));
  if (!rest?.some(way => Math.abs(way) > 1e-6)) return false;
  const { u, v } = parameterRange(face);
  return [u, v].some(([from, to], i) => Math.abs(rest[i]) > (to - from) / 2);
}

/** Their surfaces close one way only, and no edge along them is one by itself. */
const SIMPLE = ['PLANE', 'CYLINDRE', 'CONE'];

/** From where the outline begins to where it ends, in the parameters of the surface. */
const wayAround = (face: KernelShape): [number, number] =>
  scoped(keep => {
    const { TopAbs_FORWARD, TopAbs_REVERSED } = oc().TopAbs_Orientation;
    const way: [number, number] = [0, 0];
    visit(face, 'edge', raw => {
      const orientation = raw.Orientation();
      if (orientation !== TopAbs_FORWARD && orientation !== TopAbs_REVERSED) return;
      const sign = orientation === TopAbs_REVERSED ? -1 : 1;
      const curve = curveOnFace(keep, raw, face);
      const [from, to] = [curve.FirstParameter(), curve.LastParameter()].map(t => keep(curve.EvalD0(t)));
      way[0] += sign * (to.X() - from.X());
      way[1] += sign * (to.Y() - from.Y());
    });
    return way;
  });
