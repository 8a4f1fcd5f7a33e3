// How a sheet of some material is bent. Lengths are in millimetres, also where `unit` is "in".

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
