// The markers of the program that is in the controller. An edit can shift them on the program sheet, and a
// screen button would then set another device's marker; so the project keeps those that the user has confirmed.
import type { ControlProject } from '../controls';
import { type LinkTable, linkTable } from './table';

/** What the sheet gives otherwise than the confirmed one, in words; everything when none was confirmed yet. */
export function markerChanges(project: ControlProject, { rows }: LinkTable = linkTable(project)): string[] {
  const confirmed = new Map(Object.entries(project.linkMarkers ?? {}));
  const before = new Map([...confirmed].map(([tag, op]) => [op, tag]));
  return rows.M.filter(({ tag, op }) => confirmed.get(tag) !== op).map(({ tag, op }) => {
    const was = before.get(op);
    return `${op} ${tag}${was && was !== tag ? ` (it was ${was})` : ''}`;
  });
}

export function confirmMarkers(project: ControlProject, { rows }: LinkTable = linkTable(project)): void {
  project.linkMarkers = Object.fromEntries(rows.M.map(({ tag, op }) => [tag, op]));
}
