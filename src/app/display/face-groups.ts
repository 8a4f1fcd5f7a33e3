// The face groups of mesh bodies, each in a colour of its own, laid over the bodies.
import {
  BufferAttribute,
  BufferGeometry,
  Color,
  DoubleSide,
  Group,
  Mesh,
  MeshBasicMaterial,
  SRGBColorSpace,
} from 'three';
import { faceGroupsOf } from '../../engine/kernel';
import type { MeshFaceGroups } from '../../engine/kernel/types';
import { displayFaceGroups } from '../document/hooks';
import { A } from '../state';
import { clearGroup } from './groups';

/**
 * Lays a coloured copy of the triangles over each body that has mesh groups and isn't hidden, and
 * adds the setting that turns this off to the app's state. Drawing starts from an emptied group
 * each time and runs through the hook filled at the end.
 */
declare module '../state' {
  interface AppState {
    /** Face groups are shown unless this is false. */
    showFaceGroups: boolean | undefined;
  }
}

/** The golden angle: groups that follow each other never look alike. */
const HUE_STEP = 137.508;

const colouring = new Group();

function drawFaceGroups(): void {
  if (!A.viewer) return;
  A.viewer.world.add(colouring);
  clearGroup(colouring);
  const { bodyGroup, shadings, painted } = A.viewer;
  // The colours would cover shadings and painted bodies, so they give way to both.
  colouring.visible = bodyGroup.visible && !shadings.length && !painted.size;
  if (A.showFaceGroups !== false && A.mode === 'model')
    for (const body of A.result.bodies)
      if (body.meshGroups && !A.hidden.bodies.has(body.key)) colouring.add(coloured(faceGroupsOf(body)!));
  A.viewer.requestRender();
}

function coloured({ pos, idx, gid }: MeshFaceGroups): Mesh {
  // Corners are not shared between triangles, as neighbours may need different colours at the same
  // point. Two triangles make 6 corners and 18 numbers.
  const positions = new Float32Array(3 * idx.length);
  const colours = new Float32Array(3 * idx.length);
  const colour = new Color();
  for (let corner = 0; corner < idx.length; corner++) {
    // The colour is set at a triangle's first corner and holds for the other two. Group 3 gets
    // 412.524 % 360, a hue of 52.524 degrees.
    if (corner % 3 === 0)
      colour.setHSL(((gid[corner / 3] * HUE_STEP) % 360) / 360, 0.55, 0.55, SRGBColorSpace);
    colour.toArray(colours, 3 * corner);
    for (let k = 0; k < 3; k++) positions[3 * corner + k] = pos[3 * idx[corner] + k];
  }
  const geometry = new BufferGeometry()
    .setAttribute('position', new BufferAttribute(positions, 3))
    .setAttribute('color', new BufferAttribute(colours, 3));
  // The copy coincides with the body's surface; the negative offset draws it just in front.
  const material = new MeshBasicMaterial({
    vertexColors: true,
    side: DoubleSide,
    polygonOffset: true,
    polygonOffsetFactor: -1,
    polygonOffsetUnits: -1,
  });
  // Rays pass through the colouring, so it is never what a click hits.
  return Object.assign(new Mesh(geometry, material), { raycast: () => undefined });
}

displayFaceGroups.fill(drawFaceGroups);
