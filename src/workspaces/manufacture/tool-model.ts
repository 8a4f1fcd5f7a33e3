// The tool as the player shows it, with its tip at the origin.
import {
  BoxGeometry,
  type BufferGeometry,
  CylinderGeometry,
  Mesh,
  MeshStandardMaterial,
  SphereGeometry,
  Vector3,
} from 'three';
import { toRadians } from '../../base/numbers';
import { isTurning } from '../../engine/cam/kinds';
import { BEAM_TOOLS, holderRadius, toolRadius } from '../../engine/cam/tools';
import type { CamTool, ToolpathMove } from '../../engine/cam/types';

const [EDGE, SHANK, HOLDER] = ['#e0b040', '#aab0b8', '#565c66'];

const piece = (shape: BufferGeometry, color: string) =>
  new Mesh(shape, new MeshStandardMaterial({ color, roughness: 0.4 }));

const round = (radius: number, from: number, to: number, color: string, bottom = radius) =>
  piece(
    new CylinderGeometry(radius, bottom, to - from, 24).rotateX(Math.PI / 2).translate(0, 0, (from + to) / 2),
    color,
  );

const ball = (radius: number, color: string) =>
  piece(new SphereGeometry(radius).translate(0, 0, radius), color);

/** It lies under the XZ plane, so that the path stays in sight. */
const bar = (x0: number, x1: number, z0: number, z1: number, thick: number, color: string) =>
  piece(new BoxGeometry(x1 - x0, thick, z1 - z0).translate((x0 + x1) / 2, thick / 2, (z0 + z1) / 2), color);

function latheTool({ type, dia }: CamTool): Mesh[] {
  const width = dia || 3;
  if (type === 'turngroove') return [bar(0, 25, -width, 0, 4, EDGE), bar(25, 60, -width, 10, 12, HOLDER)];
  if (type === 'turnboring')
    return [bar(-4, 0, 0, 4, 2, EDGE), bar(-width / 2, -1, 1, 80, width / 3, HOLDER)];
  const insert = new CylinderGeometry(5, 5, 3, 3).rotateY(-Math.PI / 2).translate(5, 1.5, 0);
  if (type === 'turnthread') return [piece(insert, EDGE), bar(7, 60, -4, 4, 10, HOLDER)];
  return [piece(insert.rotateY(-Math.PI / 4), EDGE), bar(5, 60, 2, 14, 12, HOLDER)];
}

export function toolModel(tool: CamTool): Mesh[] {
  const { type } = tool;
  if (isTurning(type)) return latheTool(tool);
  const r = toolRadius(tool);
  if (type === 'extruder' || BEAM_TOOLS.includes(type))
    return [round(3.5, 0, 6, EDGE, r), round(6, 6, 26, HOLDER)];
  const [flutes, length] = [tool.fluteLength || 20, tool.length || 50];
  const holder = round(holderRadius(tool), length, length + 25, HOLDER);
  if (type === 'probe') return [ball(r, '#d0304a'), round(r / 2, r, length, SHANK), holder];
  if (type === 'dovetail') {
    const neck = Math.max(0.5, r - flutes / Math.tan(toRadians(tool.taperAngle || 60)));
    return [round(neck, 0, flutes, EDGE, r), round(neck, flutes, length, SHANK), holder];
  }
  const cutting =
    type === 'ball'
      ? [ball(r, EDGE), round(r, r, flutes, EDGE)]
      : [round(r, 0, flutes, EDGE, type === 'drill' ? 0.01 : r)];
  return [...cutting, round(1.02 * r, flutes, length, SHANK), holder];
}

/** Where the tip is and which way the tool points. A rotary path is that of the ball's centre. */
export function poseOf({ x, y, z, i = 0, j = 0, k3 = 1, a }: ToolpathMove, tool: CamTool) {
  const tip = new Vector3(x, y, z);
  if (a === undefined) return { tip, axis: new Vector3(i, j, k3) };
  const axis = new Vector3(0, Math.cos(toRadians(a)), Math.sin(toRadians(a)));
  return { tip: tip.addScaledVector(axis, -toolRadius(tool)), axis };
}
