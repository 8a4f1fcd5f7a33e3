// The bill of materials: one line for each catalog part, and one for each kind of device that has none yet.
import { groupBy } from '../../../base/maps';
import {
  type CatalogPart,
  type ControlProject,
  deviceList,
  highOverload,
  isSystem,
  type Motor,
  programOf,
  secondStarter,
} from '../../controls';
import { CONTROL_FUSE } from '../feed';
import { motorsOf, transformersOf } from '../motors/motor';
import { inTag, printPage, ruledTable } from '../paper';
import { terminalPlan } from '../wiring/wire-list';
import { catalogOf, figure, partFor } from './catalog';
import { mountedParts, SPARE_TERMINALS } from './parts';

/**
 * One row of the bill. The length of tags equals qty for devices; the terminal row has the single
 * tag TB1 whatever its quantity.
 */
export interface BomLine {
  mfr: string;
  pn: string;
  desc: string;
  qty: number;
  /** Dollars for one, and for all. */
  price: number;
  ext: number;
  verify: boolean;
  tags: string[];
  /**
   * True where no catalog part was found, so desc is then the generic wording from purchases.
   */
  unassigned: boolean;
}

/**
 * An empty tag means there is nothing to buy in that place; purchases drops such pairs at the end.
 */
type Purchase = [tag: string, what: string];

/**
 * Lists every possible place of a motor and blanks the tag of those it lacks. With a drive, the
 * starter's tag stands for the VFD and the overload relay falls away.
 */
function motorPurchases(motor: Motor): Purchase[] {
  const { disc, prot, fuseTag, starter, vfd, hp, ol, fla } = motor;
  return [
    [disc, 'Disconnect'],
    [prot === 'none' ? '' : fuseTag, prot === 'breaker' ? 'Breaker, 3 pole' : 'Fuse holder, 3 pole'],
    [starter, vfd ? `VFD ${hp} HP` : `Contactor (${hp} HP)`],
    [secondStarter(motor), `Contactor (${hp} HP)`],
    [vfd ? '' : ol, `Overload relay (${fla ?? '—'} A FLA)`],
    [highOverload(motor), `Overload relay (${hp} HP, HIGH winding)`],
  ];
}

/** What has to be bought for each tag. What only a controller's program has is bought if a part was chosen for it. */
export function purchases(project: ControlProject): Map<string, string> {
  const { exists } = programOf(project);
  // The order matters: a later pair with the same tag replaces the wording but keeps the earlier
  // position in the Map. The exact texts for motors and transformers therefore come after the
  // plain types from deviceList.
  const all = [
    ...deviceList(project)
      .filter(({ tag }) => exists(tag) || partFor(project, tag))
      .map(({ tag, type }): Purchase => [tag, type]),
    ...motorsOf(project).flatMap(motorPurchases),
    ...transformersOf(project).flatMap(({ tag, va, pri, sec }): Purchase[] => [
      [tag, `Control transformer ${va} VA, ${pri}:${sec} V`],
      [CONTROL_FUSE, 'Fuse holder, 1 pole'],
    ]),
    ...mountedParts(project).flatMap(({ tag, kind, label }): Purchase[] =>
      kind === 'plc' ? [[tag, label]] : kind === 'ps' ? [[tag, `Power supply ${label}`]] : [],
    ),
  ];
  // Each tag is bought once, so several transformers still share one CONTROL_FUSE entry.
  return new Map(all.filter(([tag]) => tag));
}

/** The devices that a part can be chosen for. Those of a controller's program are then bought as well. */
export const assignable = (project: ControlProject): Map<string, string> =>
  new Map([
    ...deviceList(project).flatMap(({ tag, type }): Purchase[] =>
      tag && !isSystem(tag) ? [[tag, type]] : [],
    ),
    ...purchases(project),
  ]);

/**
 * A missing part leaves the maker and number blank and uses the wording in what. A blank or
 * unreadable price counts as 0.
 */
function lineOf(part: CatalogPart | null | undefined, what: string, tags: string[], qty: number): BomLine {
  const { mfr = '', pn = '', desc = what, verify = false } = part ?? {};
  const price = figure(part?.price) ?? 0;
  return { mfr, pn, desc, qty, price, ext: qty * price, verify, tags, unassigned: !part };
}

export function billOfMaterials(project: ControlProject): { rows: BomLine[]; total: number } {
  // The key is the part object itself, which partFor finds in the project's one list, so tags with
  // the same part share a line. Tags without a part are grouped by equal wording.
  const lines = groupBy([...purchases(project)], ([tag, what]) => partFor(project, tag) ?? what);
  const rows = [...lines.values()].map(all => {
    const tags = all.map(([tag]) => tag);
    return lineOf(partFor(project, tags[0]), all[0][1], tags, tags.length);
  });
  const terminals = terminalPlan(project).length;
  if (terminals) {
    // Terminals take the first catalog part of kind "tb", not one chosen by tag. The row is never
    // marked unassigned, even when the catalog has no such part.
    const block = catalogOf(project).find(part => part.kind === 'tb');
    rows.push({
      ...lineOf(block, 'Terminal block', ['TB1'], terminals + SPARE_TERMINALS),
      unassigned: false,
    });
  }
  // Rows without a price add nothing, so the total covers only the priced ones.
  return { rows, total: rows.reduce((sum, row) => sum + row.ext, 0) };
}

/**
 * Same order as the cells of each row in billHTML; change both together.
 */
export const BOM_HEADS = ['Qty', 'Manufacturer', 'Part no.', 'Description', 'Tags', 'Each', 'Ext.'];

/**
 * Zero prints as blank, so an unpriced row shows no amount.
 */
export const money = (dollars: number): string => (dollars ? `$${dollars.toFixed(2)}` : '');

export function billHTML(project: ControlProject): string {
  const { rows, total } = billOfMaterials(project);
  const bold = (text: string) => ({ text, style: 'font-weight:700' });
  const table = ruledTable(BOM_HEADS, [
    ...rows.map(row => [
      row.qty,
      row.mfr,
      row.pn,
      row.desc,
      row.tags.join(', '),
      money(row.price),
      money(row.ext),
    ]),
    ['', '', '', '', '', bold('Total'), bold(money(total))],
  ]);
  return printPage(
    `${project.name} BOM`,
    'portrait',
    inTag('h1', `${project.name} — Bill of materials`) + table,
  );
}
