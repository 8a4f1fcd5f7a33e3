// The handles of an open command as the view draws them: over the model, and as large on the screen
// at every zoom. Sizes are pixels.
import {
  BoxGeometry,
  type BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  Group,
  Mesh,
  MeshBasicMaterial,
  SphereGeometry,
  TorusGeometry,
  Vector3,
} from 'three';
import { add, scale, type Vec3 } from '../../base/vec';
import type { ManipHandle } from '../commands/types';
import { A } from '../state';
import { clearGroup } from './groups';

const ORANGE = 0xf7a24a;
const ROD = 1.6;
const ARROW = { rod: 44, head: 16, width: 6 };
const STEM = 0.7 * ARROW.rod;
const CUBE = 9;
const RING = { radius: 55, tube: 1.8, knob: 5 };

const Z = new Vector3(0, 0, 1);

/** Where the handle starts. An arrow moves out with its value. */
export const handleFoot = ({ o, n, ball, ring, scale: scales, rel }: ManipHandle, value: number): Vec3 =>
  ball || ring || scales || rel ? o : add(o, scale(n, value));

/** `angle` is where the knob of a ring stands, in radians from the ring's own x direction `x`. */
export interface RingKnob {
  x: Vec3;
  angle: number;
}

export function showHandles(list: { handle: ManipHandle; value: number; knob?: RingKnob }[]): void {
  const { viewer } = A;
  clearGroup(viewer.manipGroup);
  const pixel = viewer.pixelSize();
  list.forEach(({ handle, value, knob }, index) => {
    const group = new Group();
    const material = new MeshBasicMaterial({
      color: handle.color ?? ORANGE,
      transparent: true,
      opacity: 0.95,
      depthTest: false,
      depthWrite: false,
    });
    const part = (geometry: BufferGeometry, place: Vec3 = [0, 0, 0]) => {
      const mesh = new Mesh(geometry, material);
      mesh.position.set(...place);
      mesh.renderOrder = 30;
      mesh.userData.handle = index;
      group.add(mesh);
    };
    if (handle.ring) drawRing(part, (handle.radius ?? RING.radius * pixel) / pixel, knob?.angle ?? 0);
    else drawStraight(part, handle);
    const n = new Vector3(...handle.n).normalize();
    if (knob) {
      const x = new Vector3(...knob.x);
      group.matrix.makeBasis(x, n.clone().cross(x), n);
      group.quaternion.setFromRotationMatrix(group.matrix);
    } else group.quaternion.setFromUnitVectors(Z, n);
    group.position.set(...handleFoot(handle, value));
    group.scale.setScalar(pixel);
    viewer.manipGroup.add(group);
    group.updateMatrixWorld(true);
  });
}

type Part = (geometry: BufferGeometry, place?: Vec3) => void;

/** Cylinders and cones stand along y as they come. */
const upright = (geometry: BufferGeometry) => geometry.rotateX(Math.PI / 2);

function drawStraight(part: Part, handle: ManipHandle) {
  if (handle.ball) return part(new SphereGeometry(ARROW.width, 20, 14));
  const length = handle.scale ? STEM : ARROW.rod;
  part(upright(new CylinderGeometry(ROD, ROD, length, 16)), [0, 0, length / 2]);
  if (handle.scale) part(new BoxGeometry(CUBE, CUBE, CUBE), [0, 0, length + CUBE / 2]);
  else part(upright(new ConeGeometry(ARROW.width, ARROW.head, 24)), [0, 0, length + ARROW.head / 2]);
}

function drawRing(part: Part, radius: number, angle: number): void {
  part(new TorusGeometry(radius, RING.tube, 8, 96));
  part(new SphereGeometry(RING.knob, 20, 14), [radius * Math.cos(angle), radius * Math.sin(angle), 0]);
}

/** Which of the handles lies under the pointer. Those in front of bodies and behind them count alike. */
export function handleAt(x: number, y: number): number | null {
  const { viewer } = A;
  if (!viewer.manipGroup.children.length) return null;
  viewer.setRay(x, y);
  const [hit] = viewer.raycaster.intersectObjects(viewer.manipGroup.children, true);
  return hit?.object.userData.handle ?? null;
}
