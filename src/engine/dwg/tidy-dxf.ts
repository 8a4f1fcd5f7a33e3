// The library's DXF with each thing said once, in the place where other programs look for it.

/** Of every entity. Some readers stumble over the thickness of a line that has none. */
const USUAL = new Set(['6 ByLayer', '62 256', '48 1', '60 0', '67 0', '370 -1', '38 0', '39 0']);

type Group = [code: string, value: string];

/** The points of a linear dimension come twice, and its angle after the mark of a part that has none. */
function linearDimension(groups: Group[]): Group[] {
  const mark = (name: string, from = 0) =>
    groups.findIndex(([code, value], i) => i >= from && code === '100' && value === name);
  const again = mark('AcDbAlignedDimension', mark('AcDbAlignedDimension') + 1);
  const turned = mark('AcDbRotatedDimension');
  if (again < 0 || turned < 0) return groups;
  const angle = groups.findIndex(([code], i) => i > turned && code === '50');
  const rest = groups.slice(turned).filter((_, i) => i + turned !== angle);
  return [...groups.slice(0, again), groups[angle], ...rest];
}

function entity(groups: Group[]): Group[] {
  const [, type] = groups[0];
  const kept = groups.filter(([code, value]) => !USUAL.has(`${code} ${value}`));
  return type === 'DIMENSION' ? linearDimension(kept) : kept;
}

export function tidyDxf(text: string): string {
  const lines = text.split(/\r?\n/);
  const records: Group[][] = [];
  for (let i = 0; i + 1 < lines.length; i += 2) {
    const group: Group = [lines[i].trim(), lines[i + 1]];
    if (group[0] === '0') records.push([]);
    records.at(-1)?.push(group);
  }
  const isEntity = (groups: Group[]) =>
    groups.some(([code, value]) => code === '100' && value === 'AcDbEntity');
  const tidy = records.flatMap(groups => (isEntity(groups) ? entity(groups) : groups));
  return `${tidy.flat().join('\n')}\n`;
}
