// How a sheet of some material is bent. Lengths are in millimetres, also where `unit` is "in".
import { toRadians } from '../../base/numbers';

export interface SheetMetalRule {
  thickness: number;
  /** Inside the bend. */
  radius: number;
  /** Where the sheet keeps its length in a bend: the share of the thickness, from inside. */
  k: number;
  reliefShape: 'Rectangular' | 'Obround' | 'Tear';
  reliefWidth: number;
  reliefDepth: number;
  remnant: number;
  /** Of open hems. */
  gap: number;
  twoBend: 'Round' | 'Square' | 'Tear' | 'None';
  threeBend: 'Round' | 'Square' | 'Tear' | 'None';
  unit: 'mm' | 'in';
}

/** Bend radius and relief are as large as the sheet is thick. */
const rule = (thickness: number, gap: number, unit: 'mm' | 'in'): SheetMetalRule => ({
  thickness,
  radius: thickness,
  reliefWidth: thickness,
  reliefDepth: thickness,
  gap,
  unit,
  k: 0.44,
  reliefShape: 'Rectangular',
  remnant: 0,
  twoBend: 'Round',
  threeBend: 'Round',
});

export const SM_RULES: Readonly<Record<string, SheetMetalRule>> = {
  'Aluminum (mm)': rule(2.5, 0.25, 'mm'),
  'Steel (mm)': rule(3, 0.25, 'mm'),
  'Stainless Steel (mm)': rule(2, 0.25, 'mm'),
  'Aluminum (in)': rule(2.54, 0.254, 'in'),
  'Steel (in)': rule(3.175, 0.254, 'in'),
};

export const DEFAULT_RULE = 'Aluminum (mm)';

export type RuleTable = Record<string, SheetMetalRule>;

/** The built-in rules, then a design's own; one of the same name takes the place of the built-in one. */
export const ruleTable = (own: RuleTable | null | undefined): RuleTable => {
  // A file may leave fields of a rule out.
  const whole = Object.entries(own ?? {}).map(([name, rule]) => [
    name,
    { ...SM_RULES[DEFAULT_RULE], ...rule },
  ]);
  return { ...SM_RULES, ...Object.fromEntries(whole) };
};

/** The rule of the first name that has one. */
export function ruleNamed(
  own: RuleTable | null | undefined,
  ...names: (string | null | undefined)[]
): SheetMetalRule {
  const table = ruleTable(own);
  return table[names.find(name => name && Object.hasOwn(table, name)) ?? DEFAULT_RULE];
}

/** The length in the flat of a bend: that of its neutral fibre. */
export const bendAllowance = (degrees: number, R: number, t: number, k: number): number =>
  toRadians(Math.abs(degrees)) * (R + k * t);

export const RULE_SIZES = ['thickness', 'radius', 'k', 'reliefWidth', 'reliefDepth', 'gap'] as const;
export type RuleSize = (typeof RULE_SIZES)[number];
