import { type ExportMesh, meshesOf } from './meshes';

/** Text with the vertices and triangles of each body; vertices are numbered through the whole file. */
export function exportOBJ(meshes: ExportMesh[] = meshesOf()): string {
  const lines = ['# Kelderon OBJ export (units: mm, Z up)'];
  let first = 1;
  for (const { name, positions: p, triangles: t } of meshes) {
    lines.push(`o ${name.replace(/\s+/g, ' ')}`);
    for (let i = 0; i < p.length; i += 3)
      lines.push(`v ${p[i].toFixed(5)} ${p[i + 1].toFixed(5)} ${p[i + 2].toFixed(5)}`);
    for (let i = 0; i < t.length; i += 3)
      lines.push(`f ${t[i] + first} ${t[i + 1] + first} ${t[i + 2] + first}`);
    first += p.length / 3;
  }
  return `${lines.join('\n')}\n`;
}
