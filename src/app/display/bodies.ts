// Hands the bodies of the last rebuild to the 3D view, each with its triangles and its look.
import { BufferGeometry, Line, LineDashedMaterial, Vector3 } from 'three';
import type { BodyLook } from '../../viewer/types';
import type { Values } from '../commands/types';
import { appearance } from '../looks/appearances';
import { builtIn } from '../looks/materials';
import { A } from '../state';
import { AMBER } from './colours';
import { meshFast } from './meshes';
import { clearGroup } from './groups';

/** Runs when the bodies were handed over: results, poses and pictures that lie on them. */
export const afterBodies: (() => void)[] = [];

/** Each tells the bodies, by key, in whose place an editor shows its own working copy. */
export const standIns: ((key: string) => boolean)[] = [];

/** Each tells the look, by key, that an editor shows a body in for a while in place of its own. */
export const lookChanges: ((key: string) => BodyLook | undefined)[] = [];

export function displayBodies(): void {
  if (!A.viewer) return;
  const flat = A.flatPattern ? A.flatResult : null;
  const shown = (flat ?? A.result).bodies.filter(body => body.shape);
  A.viewer.setBodies(
    shown.map(body => ({
      ...body,
      ...meshFast(body),
      visible: !A.hidden.bodies.has(body.key) && !standIns.some(hides => hides(body.key)),
      look: lookChanges.map(change => change(body.key)).find(Boolean) ?? {
        ...lookFor(body.key),
        ...componentColour(body.comp),
      },
    })),
  );
  for (const run of afterBodies) run();
  showBendLines(flat?.bendLines.filter(({ body }) => !A.hidden.bodies.has(body)) ?? []);
}

/** Neighbours in the list lie far apart on the colour wheel. */
function componentColour(comp: string | undefined): BodyLook {
  const index = A.compColors ? A.result.comps.list.findIndex(({ id }) => id === comp) : -1;
  if (index < 0) return {};
  return {
    color: `hsl(${(210 + 137 * index) % 360}, 50%, 60%)`,
    metalness: 0.05,
    roughness: 0.75,
    tex: undefined,
  };
}

function showBendLines(lines: { a: number[]; b: number[] }[]): void {
  clearGroup(A.viewer.overlay, tags => tags.bendLine);
  for (const { a, b } of lines) {
    const geometry = new BufferGeometry().setFromPoints([new Vector3(...a), new Vector3(...b)]);
    const material = new LineDashedMaterial({
      color: AMBER,
      dashSize: 2,
      gapSize: 1.2,
      depthTest: false,
      transparent: true,
    });
    const line = new Line(geometry, material).computeLineDistances();
    line.renderOrder = 10;
    line.userData.bendLine = true;
    A.viewer.overlay.add(line);
  }
}

/** The look of a body as the view needs it: an appearance, its own or its material's, fills it in. */
export function lookFor(key: string): BodyLook {
  const own: BodyLook = { ...A.looks[key] };
  const row = appearance(own.appearance || builtIn(own.material)?.looks);
  if (!row) return own;
  const look: BodyLook = { ...own, color: row.color, metalness: row.metal, roughness: row.rough };
  if (!own.appearance && own.opacity === undefined) look.opacity = row.opacity;
  if (row.tex && A.vis?.texture !== false) look.tex = row.tex;
  return look;
}

// ------------------------------------------------------------------ texture mapping

export interface TexMap {
  proj: 'box' | 'planar' | 'cyl';
  scale: number;
  rot: number;
  ox: number;
  oy: number;
}

export const TEXMAP_DEF: Readonly<TexMap> = { proj: 'box', scale: 200, rot: 0, ox: 0, oy: 0 };

export function texmapVals(values: Values): TexMap {
  const number = (key: 'scale' | 'rot' | 'ox' | 'oy') => {
    const value = Number(values[key] || Number.NaN);
    return Number.isFinite(value) ? value : TEXMAP_DEF[key];
  };
  return {
    proj: ['box', 'planar', 'cyl'].includes(values.proj) ? values.proj : TEXMAP_DEF.proj,
    scale: Math.max(1, number('scale') || TEXMAP_DEF.scale),
    rot: number('rot'),
    ox: number('ox'),
    oy: number('oy'),
  };
}
