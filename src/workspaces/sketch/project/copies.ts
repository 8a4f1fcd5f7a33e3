// Project, Intersect and Include 3D Geometry: edges and sections of a body, laid flat on the sketch.
import { attempt, edgesOf, planeSection, wiresOfFace } from '../../../engine/kernel/occt';
import type { KernelShape } from '../../../engine/kernel/types';
import { toast } from '../../../ui/messages';
import { addTool } from '../tools/table';
import { addCurves, flatCurves } from './flatten';
import { bodyOf, edgesOfHit, faceOfHit } from './under-click';

addTool('project', {
  click(s, { x, y }) {
    const hit = s.v.pick(x, y, { faces: true, edges: true });
    if (!hit) return toast('Click an edge or face of a body');
    const face = faceOfHit(hit);
    addCurves(s, flatCurves(face ? outlines(face) : edgesOfHit(s, hit), s.plane!));
  },
});

function outlines(face: KernelShape): KernelShape[] {
  const { outer, holes } = wiresOfFace(face);
  return [outer, ...holes].flatMap(edgesOf);
}

addTool('intersect', {
  click(s, { x, y }) {
    const hit = s.v.pick(x, y, { faces: true, edges: true });
    if (!hit) return toast('Click a body');
    const shape = bodyOf(s, hit)?.shape;
    if (!shape) return;
    const edges = attempt(() => planeSection(shape, s.plane!));
    if (edges?.length) addCurves(s, flatCurves(edges, s.plane!));
    else toast('The body does not cross the sketch plane');
  },
});

addTool('include', {
  click(s, { x, y }) {
    const hit = s.v.pick(x, y, { edges: true });
    if (!hit) return toast('Click an edge of a body');
    addCurves(s, flatCurves(edgesOfHit(s, hit), s.plane!, { include: true }));
  },
});
