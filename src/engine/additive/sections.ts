// The bodies of a print cut into its layers, each in the middle.
import type { TriMesh } from '../meshops/mesh';
import { firstFrom, sectionsOf, triangleNormal } from '../cam/geometry/outlines';
import { simplifyLoop } from '../cam/geometry/regions';
import type { PrintSettings, Region } from '../cam/types';

/** The top of a layer, and its thickness. */
export interface Level {
  z: number;
  h: number;
}

export interface SliceLayer extends Level {
  /** Layers with the same section may share it, which saves working it out again. */
  loops: Region;
  /** Between this section and the next lies a surface so flat that the walls do not cover it. */
  ledge: boolean;
}

/** Finer than a printer lays its lines. */
const RESOLUTION = 0.01;

const sameRegion = (a: Region, b: Region) =>
  a.length === b.length &&
  a.every(
    (loop, i) =>
      loop.length === b[i].length && loop.every(([x, y], k) => x === b[i][k][0] && y === b[i][k][1]),
  );

/** Neighbours that are equal become the same. */
export function shareEqual(regions: Region[]): Region[] {
  let last: Region = [];
  return regions.map(region => (sameRegion(region, last) ? last : (last = region)));
}

/** For each height, whether a triangle with more run than `run` for a rise of 1 lies between it and the next. */
function ledgesOf(meshes: TriMesh[], heights: number[], run: number): boolean[] {
  const ledges = heights.map(() => false);
  const flattest = Math.sin(Math.atan(run));
  const top = heights[heights.length - 1];
  for (const mesh of meshes) {
    const { pos, idx } = mesh;
    for (let t = 0; t < idx.length / 3; t++) {
      const [a, b, c] = [pos[3 * idx[3 * t] + 2], pos[3 * idx[3 * t + 1] + 2], pos[3 * idx[3 * t + 2] + 2]];
      const [low, high] = [Math.min(a, b, c), Math.max(a, b, c)];
      if (high < heights[0] || low > top || Math.abs(triangleNormal(mesh, t)[2]) < flattest) continue;
      for (let k = Math.max(0, firstFrom(heights, low) - 1); heights[k] <= high; k++) ledges[k] = true;
    }
  }
  return ledges;
}

/** The levels follow each other. Of the last one it is not told whether it has a ledge. */
export function slicesAt(levels: Level[], meshes: TriMesh[], settings: PrintSettings): SliceLayer[] {
  const { perimeters, lineWidth, layerHeight } = settings;
  const middles = levels.map(({ z, h }) => z - h / 2);
  const ledges = ledgesOf(meshes, middles, (Math.max(1, perimeters) * lineWidth) / layerHeight);
  const sections = sectionsOf(meshes, middles);
  const loops = shareEqual(sections.map(section => section.map(loop => simplifyLoop(loop, RESOLUTION))));
  return levels.map((level, k) => ({ ...level, ledge: ledges[k], loops: loops[k] }));
}
