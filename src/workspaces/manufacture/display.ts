// The stock, the work origin and the toolpaths in the view.
import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  EdgesGeometry,
  Group,
  LineBasicMaterial,
  LineDashedMaterial,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
} from 'three';
import { clearGroup } from '../../app/display/groups';
import { A } from '../../app/state';
import { add, mid, type Vec3 } from '../../base/vec';
import { boxSize, latheOrigin, wcsOrigin, wcsSign } from '../../engine/cam/records';
import type { Box, CamOperation, MachiningContext, MoveKind } from '../../engine/cam/types';

const TP_COL: Record<MoveKind, string> = { r: '#f5d142', c: '#3d8eff', p: '#ff5f5f', l: '#5be85b' };

export const camGroup = Object.assign(new Group(), { name: 'cam' });

export const camClear = (): void => clearGroup(camGroup);

const lines = (points: Float32Array, material: LineBasicMaterial) =>
  new LineSegments(new BufferGeometry().setAttribute('position', new BufferAttribute(points, 3)), material);

function drawStock(stock: Box): void {
  const shape = new BoxGeometry(...boxSize(stock)).translate(...mid(stock.min, stock.max));
  const box = new Mesh(
    shape,
    new MeshBasicMaterial({ color: '#c8ccd3', transparent: true, opacity: 0.12, depthWrite: false }),
  );
  box.renderOrder = 2;
  camGroup.add(
    box,
    new LineSegments(
      new EdgesGeometry(shape),
      new LineBasicMaterial({ color: '#d9dde3', transparent: true, opacity: 0.7 }),
    ),
  );
}

function drawOrigin({ setup, stock }: MachiningContext): void {
  const origin = latheOrigin(setup.ops) ?? wcsOrigin(setup, stock);
  const length = Math.max(8, 0.4 * Math.min(...boxSize(stock)) || 10);
  const flat = length * wcsSign(setup);
  // biome-ignore format: a table
  const axes: [Vec3, string][] = [[[flat, 0, 0], '#ff4d4d'], [[0, flat, 0], '#5be85b'], [[0, 0, length], '#4d8dff']];
  for (const [along, color] of axes) {
    const axis = lines(
      Float32Array.of(...origin, ...add(origin, along)),
      new LineBasicMaterial({ color, depthTest: false, transparent: true }),
    );
    axis.renderOrder = 10;
    camGroup.add(axis);
  }
}

/** The ends of all moves of each kind. A print has hundreds of thousands, so their room is counted first. */
function endsOf(ops: CamOperation[]): Record<MoveKind, Float32Array> {
  const counts: Record<MoveKind, number> = { r: 0, c: 0, p: 0, l: 0 };
  const paths = ops.map(({ toolpath }) => toolpath?.moves ?? []);
  for (const moves of paths) for (let i = 1; i < moves.length; i++) counts[moves[i].k]++;
  const room = (kind: MoveKind) => new Float32Array(6 * counts[kind]);
  const ends = { r: room('r'), c: room('c'), p: room('p'), l: room('l') };
  const next: Record<MoveKind, number> = { r: 0, c: 0, p: 0, l: 0 };
  for (const moves of paths)
    for (let i = 1; i < moves.length; i++) {
      const from = moves[i - 1];
      const to = moves[i];
      const list = ends[to.k];
      const at = next[to.k];
      next[to.k] = at + 6;
      list[at] = from.x;
      list[at + 1] = from.y;
      list[at + 2] = from.z;
      list[at + 3] = to.x;
      list[at + 4] = to.y;
      list[at + 5] = to.z;
    }
  return ends;
}

function drawMoves(ops: CamOperation[]): void {
  const points = endsOf(ops);
  for (const [kind, color] of Object.entries(TP_COL)) {
    const list = points[kind as MoveKind];
    if (!list.length) continue;
    if (kind === 'r')
      camGroup.add(
        lines(list, new LineDashedMaterial({ color, dashSize: 2, gapSize: 1.5 })).computeLineDistances(),
      );
    else camGroup.add(lines(list, new LineBasicMaterial({ color })));
  }
}

export function drawSetup(ctx: MachiningContext, ops: CamOperation[]): void {
  A.viewer.world.add(camGroup);
  camClear();
  if (boxSize(ctx.stock).every(size => size > 0)) drawStock(ctx.stock);
  drawOrigin(ctx);
  drawMoves(ops);
}
