// Construction planes, axes and points in the 3D view. Each object carries the id of what it shows.
import {
  BufferGeometry, DoubleSide, Line, LineBasicMaterial, LineDashedMaterial, LineLoop, Matrix4, Mesh,
  MeshBasicMaterial, type Object3D, PlaneGeometry, SphereGeometry, Vector3,
} from 'three'; // biome-ignore format: a list
import { planeY } from '../../engine/kernel/planes';
import type { DatumAxis, DatumPoint, PlaneFrame } from '../../engine/kernel/types';
import { A } from '../state';
import { AMBER, COL } from './colours';
import { clearGroup } from './groups';

/**
 * Empties the view's plane group and fills it anew with the axes, points and planes of the last
 * result, leaving out hidden ones and kinds that are switched off. Selected ones take the
 * selection colour. Each object is tagged with its id before it joins the group. Dashes of axes
 * are sized for the zoom at the time of this call, while points adjust themselves before each
 * drawing.
 */
export function displayPlanes(): void {
  if (!A.viewer) return;
  const group = A.viewer.planeGroup;
  clearGroup(group);
  // Kind and id together make the key, so an axis and a plane with equal ids are not confused.
  const selected = new Set(A.selection.map(item => `${item.kind} ${'id' in item ? item.id : ''}`));
  const colour = (kind: string, id: string) => (selected.has(`${kind} ${id}`) ? COL.sel : AMBER);
  const { planes, axes, points, jointorigins } = A.vis;
  for (const [id, axis] of Object.entries(A.result.axes))
    if (axes && !axis.hidden && !A.hidden.axes.has(id))
      group.add(tagged(axisLine(axis, colour('axis', id)), { axisId: id }));
  for (const [id, point] of Object.entries(A.result.points))
    if ((point.jointOrigin ? jointorigins : points) && !A.hidden.points.has(id))
      group.add(tagged(pointBall(point, colour('cpoint', id)), { pointId: id }));
  for (const [id, plane] of Object.entries(A.result.planes)) {
    if (!planes || A.hidden.planes.has(id)) continue;
    // The plane that a running command previews is lit like a selected one.
    const lit = colour('plane', id) === COL.sel || A.cmd?.preview?.id === id;
    group.add(tagged(planeSquare(plane, lit), { planeId: id }));
  }
}

function tagged<T extends Object3D>(object: T, tags: Record<string, string>): T {
  // The outline of a plane is a child of its square, so the tags must reach the children as well.
  object.traverse(part => Object.assign(part.userData, tags));
  return object;
}

function axisLine(axis: DatumAxis, color: number): Line {
  const o = new Vector3(...axis.o);
  // Half the length goes to either side of the origin: without a length of its own, an axis
  // reaches 60 each way.
  const half = new Vector3(...axis.d).multiplyScalar((axis.len ?? 120) / 2);
  const px = A.viewer.pixelSize();
  const geometry = new BufferGeometry().setFromPoints([o.clone().sub(half), o.clone().add(half)]);
  // Dashes need the distances along the line; without them it would be drawn solid.
  return new Line(
    geometry,
    new LineDashedMaterial({ color, dashSize: 8 * px, gapSize: 4 * px }),
  ).computeLineDistances();
}

function pointBall(point: DatumPoint, color: number): Mesh {
  const material = new MeshBasicMaterial({ color, depthTest: false, transparent: true });
  const ball = new Mesh(new SphereGeometry(1, 16, 12), material);
  ball.position.set(...point.p);
  ball.renderOrder = 10;
  keepOnScreen(ball, 4);
  return ball;
}

/** Sized anew for each frame, so that the ball neither grows nor shrinks with the zoom. */
export function keepOnScreen(ball: Mesh, pixels: number): void {
  // The ball has radius 1, so its scale is its radius: 4 pixels at 0.5 units per pixel make 2.
  const resize = () => ball.scale.setScalar(pixels * A.viewer.pixelSize());
  resize();
  // By now the renderer has already updated the world matrices for this frame, so the new scale
  // would show one frame late without the update here.
  ball.onBeforeRender = () => {
    resize();
    ball.updateMatrixWorld();
  };
}

function planeSquare(plane: PlaneFrame, lit: boolean): Mesh {
  const side = plane.size ?? 60;
  const color = lit ? COL.sel : AMBER;
  const square = new Mesh(
    new PlaneGeometry(side, side),
    new MeshBasicMaterial({
      color,
      transparent: true,
      opacity: lit ? 0.35 : 0.18,
      side: DoubleSide,
      depthWrite: false,
    }),
  );
  // The plane geometry is centred on its origin, so a side of 60 has its corners at 30 and -30.
  const h = side / 2;
  const corners = [[-h, -h], [h, -h], [h, h], [-h, h]].map(([x, y]) => new Vector3(x, y, 0)); // biome-ignore format: a list
  square.add(new LineLoop(new BufferGeometry().setFromPoints(corners), new LineBasicMaterial({ color })));
  const axes = [plane.x, planeY(plane), plane.n].map(v => new Vector3(...v));
  // Moving the square takes its outline along, as both were built flat around the origin.
  square.applyMatrix4(new Matrix4().makeBasis(axes[0], axes[1], axes[2]).setPosition(...plane.o));
  return square;
}
