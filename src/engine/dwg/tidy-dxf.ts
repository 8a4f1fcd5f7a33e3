// The library's DXF with each thing said once, in the place where other programs look for it.
import { toDegrees } from '../../base/numbers';

/** Of every entity. Some readers stumble over the thickness of a line that has none. */
// biome-ignore format: a table
const USUAL = new Map([['6', 'ByLayer'], ['62', '256'], ['48', '1'], ['60', '0'], ['67', '0'], ['370', '-1'], ['38', '0'], ['39', '0']]);

type Group = [code: string, value: string];

const ALIGNED = '100 AcDbAlignedDimension';
const ROTATED = '100 AcDbRotatedDimension';

/** Between its points. Some programs measure an aligned dimension along its angle too. */
function slope(groups: Group[]): number {
  const [x1, y1, x2, y2] = ['13', '23', '14', '24'].map(wanted =>
    Number(groups.find(([code]) => code === wanted)?.[1]),
  );
  return toDegrees(Math.atan2(y2 - y1, x2 - x1));
}

/** The points of a linear dimension come twice, and its angle after the mark of a part that has none. */
function dimension(groups: Group[]): Group[] {
  const marks = groups.map(group => group.join(' '));
  const [first, last] = [marks.indexOf(ALIGNED), marks.lastIndexOf(ALIGNED)];
  if (first < 0) return groups;
  const end = marks.indexOf(ROTATED);
  if (end < 0) return [...groups, ['50', String(slope(groups))]];
  const angle = groups.findIndex(([code], i) => i > end && code === '50');
  const kept = groups.slice(0, last > first ? last : end);
  return [...kept, groups[angle], ...groups.slice(end).filter((_, i) => i + end !== angle)];
}

function entity(groups: Group[]): Group[] {
  const kept = groups.filter(([code, value]) => USUAL.get(code) !== value);
  return groups[0][1] === 'DIMENSION' ? dimension(kept) : kept;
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
