// Physical materials, with densities in g/cm³. The user's own materials join the built-in ones.

import { MATERIALS } from '../../engine/fem/materials';

interface BuiltIn {
  density: number;
  /** Kilograms of CO₂ equivalent that a kilogram has cost. */
  co2: number;
  /** The appearance of a body that has none of its own. */
  looks: string;
}

const BUILT_IN: Record<string, BuiltIn> = {
  Steel: { density: 7.85, co2: 1.9, looks: 'Steel - Satin' },
  'Stainless Steel': { density: 8, co2: 6.2, looks: 'Steel - Polished' },
  Aluminum: { density: 2.7, co2: 8.2, looks: 'Aluminum - Satin' },
  Brass: { density: 8.5, co2: 2.6, looks: 'Brass - Satin' },
  Copper: { density: 8.96, co2: 3.8, looks: 'Copper - Polished' },
  Titanium: { density: 4.5, co2: 35, looks: 'Titanium' },
  'ABS Plastic': { density: 1.06, co2: 3.5, looks: 'Plastic - Matte (White)' },
  'PLA Plastic': { density: 1.25, co2: 2, looks: 'PLA - Gray' },
  'PETG Plastic': { density: 1.27, co2: 3, looks: 'PETG - Black' },
  'Nylon 6/6': { density: 1.14, co2: 7.9, looks: 'Plastic - Matte (White)' },
  Polycarbonate: { density: 1.2, co2: 7.6, looks: 'Plastic - Translucent (Clear)' },
  Oak: { density: 0.75, co2: 0.9, looks: 'Oak' },
  Pine: { density: 0.5, co2: 0.5, looks: 'Pine' },
  Glass: { density: 2.5, co2: 1.4, looks: 'Glass - Clear' },
  Rubber: { density: 1.1, co2: 2.9, looks: 'Rubber - Black' },
  Concrete: { density: 2.4, co2: 0.13, looks: 'Concrete' },
};

export const BUILTIN_MATS: ReadonlySet<string> = new Set(Object.keys(BUILT_IN));

export const builtIn = (material: string | null | undefined): BuiltIn | undefined =>
  material && Object.hasOwn(BUILT_IN, material) ? BUILT_IN[material] : undefined;

/** By the name of the material, with those of the user. */
export const DENSITIES: Record<string, number> = Object.fromEntries(
  Object.entries(BUILT_IN).map(([name, { density }]) => [name, density]),
);

export const listedDensity = (material: string): number | undefined =>
  Object.hasOwn(DENSITIES, material) ? DENSITIES[material] : undefined;

/** What circuit boards are made of; the user may have a material of that name. */
const LAMINATE = 'FR-4';

export function densityOf(material: string | null | undefined): number | undefined {
  if (!material) return undefined;
  // Studies know more materials, in kg/mm³.
  const known = material === LAMINATE ? 'FR4 (bare laminate)' : material;
  return (
    listedDensity(material) ?? (Object.hasOwn(MATERIALS, known) ? MATERIALS[known].rho * 1e6 : undefined)
  );
}
