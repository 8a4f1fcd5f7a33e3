// The tag list as a spreadsheet, and the whole project as a file of its own.
import { isRecord } from '../../base/checks';
import { csvText, parseCSV } from '../../base/csv';
import { type ControlProject, checkProject, devicesOf, namesOf, readdress, tagList } from '../controls';

/** What the names of exported files begin with. */
export const fileBase = (project: ControlProject): string =>
  (project.name || 'control').replace(/[^\w-]+/g, '_');

export function exportTagsCSV(project: ControlProject): string {
  const rows = tagList(project).map(tag => [tag.name, tag.kind, tag.addr, tag.given, tag.lines.join(' ')]);
  return `Name,Type,Address,Description,Lines\n${csvText(rows)}\n`;
}

/** Fills in addresses, and descriptions that are missing. Answers how many ladder cells it matched. */
export function importTagsCSV(project: ControlProject, text: string): number {
  // What parts the header parts the rows; the other separators are plain text.
  const [header = [], ...rows] = parseCSV(text, /^[^\n]*?([,;\t])/.exec(text.trimStart())?.[1] ?? ',');
  const [name, address, description] = ['name', 'address', 'description'].map(column =>
    header.findIndex(cell => cell.toLowerCase() === column),
  );
  if (name < 0) throw new Error('The CSV needs a Name column');
  const names = namesOf(project);
  const byName = new Map(
    rows.filter(row => row[name]).map(row => [names.baseOf(row[name].toUpperCase()), row]),
  );
  let matched = 0;
  for (const { e } of devicesOf(project)) {
    const row = byName.get(names.baseOf(e.tag));
    if (!row) continue;
    if (row[description]) e.desc ||= row[description];
    matched++;
  }
  for (const [tag, row] of byName) if (row[address]) readdress(project, tag, row[address].split(/,\s*/));
  return matched;
}

export const projectFileText = (controls: ControlProject): string =>
  JSON.stringify({ app: 'Kelderon', kind: 'controls', controls }, null, 1);

/** Takes a bare project too. Throws a sentence; `dropped` counts the malformed records that were left out. */
export function readProjectFile(text: string): { project: ControlProject; dropped: number } {
  const file: unknown = JSON.parse(text);
  const checked = checkProject((isRecord(file) && file.controls) || file);
  if (!checked?.project.sheets.length) throw new Error('That file has no control drawings');
  return checked;
}
