// The heat that the parts give off, against what a closed enclosure sheds. Watts, metres, °C.
import { roundTo } from '../../../base/numbers';
import type { ControlProject, LayoutSheet } from '../../controls';
import { motorsOf } from '../motors/motor';
import { FIGURES, figure, partFor } from './catalog';
import { arrangeLayout, type BackplateLayout } from './layout';
import { type LayoutPart, mountedParts, type PartKind } from './parts';

// biome-ignore format: a table
const HEAT_DEFAULTS: Partial<Record<PartKind, number>> = {
  cont: 3, ol: 2, fuse3: 3, cb3: 3, fuse1: 1, disc: 1, cr: 1, tr: 2, plc: 10, ps: 8, tb: 0, ground: 0,
};

/** With the heat transfer coefficient, in W/(m²·K). */
export const ENC_MATERIALS: [key: string, name: string, k: number][] = [
  ['steel', 'Painted steel', 5.5],
  ['stainless', 'Stainless steel', 3.7],
  ['plastic', 'Fiberglass / plastic', 3.5],
  ['aluminum', 'Aluminum', 12],
];

export interface HeatConditions {
  /**
   * When given, its size is used as it stands and no layout is arranged for the calculation.
   */
  enc?: Pick<BackplateLayout, 'enclosure' | 'key'>;
  depthMM?: number;
  mount?: string;
  material?: string;
  maxInside?: number;
  ambient?: number;
}

/**
 * The sources are tried from the surest to the roughest: the figure of the part chosen for this
 * tag, then a share of the rated power for drives and transformers, then the typical value of the
 * kind. `how` tells the reader which one was used.
 */
function lossOf(project: ControlProject, { tag, kind, label }: LayoutPart): { watts: number; how: string } {
  const given = figure(partFor(project, tag)?.watts, FIGURES.watts);
  if (given !== null) return { watts: given, how: 'catalog' };
  if (kind === 'vfd') {
    // The fallback tag has to be the one that `motorParts` gives a drive without a starter tag, or
    // such a drive would not find its motor.
    const motor = motorsOf(project).find(({ starter }) => (starter || 'VFD') === tag);
    // A motor without horsepower counts as 1 hp. For 5 hp this is 3730 W, and 3 % of it rounds to
    // 112 W; a drive with no motor gets 23 W from the 750.
    const power = motor ? (motor.hp || 1) * 746 : 750;
    return { watts: Math.round((power * 3) / 100), how: '≈3 % of motor power' };
  }
  // The rating is read back from the label that `mountedParts` writes: "500 VA" gives 25 W. A
  // label that starts with no number, or with 0, counts as 100 VA and gives 5 W.
  if (kind === 'xfmr')
    return { watts: roundTo((Number.parseFloat(label) || 100) / 20, 1), how: '≈5 % of VA' };
  return { watts: HEAT_DEFAULTS[kind] ?? 1, how: 'typical' };
}

/**
 * A steady balance: `inside` is the temperature at which the surface sheds the whole load, and it
 * may lie above `maxInside`. `extra` is what remains to be removed if the inside is to stay at
 * `maxInside`.
 */
export function heatLoad(project: ControlProject, sheet?: LayoutSheet, conditions: HeatConditions = {}) {
  const { depthMM = 203, mount = 'wall', material, maxInside = 40, ambient = 30 } = conditions;
  const { enclosure, key } = conditions.enc ?? arrangeLayout(project, sheet?.enc, sheet);
  const [W, H, D] = [...enclosure, depthMM].map(mm => mm / 1000);
  const rows = mountedParts(project).map(part => ({
    tag: part.tag,
    kind: part.kind,
    label: part.label,
    ...lossOf(project, part),
  }));
  const total = rows.reduce((sum, row) => sum + row.watts, 0);
  // Against a wall, the back sheds nothing.
  const area = (mount === 'free' ? 2 : 1) * W * H + 2 * D * (W + H);
  // A material that is missing or unknown counts as the first row, painted steel.
  const [, , k] = ENC_MATERIALS.find(([one]) => one === material) ?? ENC_MATERIALS[0];
  // Warmer air outside cools nothing, however much of it a fan moves.
  const dT = maxInside - ambient;
  // A wall-mounted steel enclosure of 610 × 508 × 203 mm has 0.76 m² and sheds 4.2 W per degree.
  // From 30 to 40 °C that is 42 W, so a load of 100 W leaves 58 W extra, or about 10 cfm, and
  // without a fan the inside rises by 24 °C.
  const [canShed, rise] = [k * area * Math.max(0, dT), total / (k * area)];
  const extra = Math.max(0, total - canShed);
  // The fan rule takes the rise in °F.
  const cfm = dT > 0 ? (3.16 * extra) / (dT * 1.8) : 0;
  // `cfm` is 0 both when nothing is left to remove and when `dT` is not above 0, where no fan
  // helps; `extra` tells the two apart.
  return { rows, total, area, k, dT, canShed, rise, inside: ambient + rise, extra, cfm, enclosure, key };
}

export type HeatLoadResult = ReturnType<typeof heatLoad>;
