// Densities of physical materials in g/cm³. The user's own materials join the built-in ones.

import { MATERIALS } from '../../engine/fem/materials';

/** Densities by the name of the material. */
export const DENSITIES: Record<string, number> = {
  Steel: 7.85,
  'Stainless Steel': 8,
  Aluminum: 2.7,
  Brass: 8.5,
  Copper: 8.96,
  Titanium: 4.5,
  'ABS Plastic': 1.06,
  'PLA Plastic': 1.25,
  'PETG Plastic': 1.27,
  'Nylon 6/6': 1.14,
  Polycarbonate: 1.2,
  Oak: 0.75,
  Pine: 0.5,
  Glass: 2.5,
  Rubber: 1.1,
  Concrete: 2.4,
};

export const BUILTIN_MATS: ReadonlySet<string> = new Set(Object.keys(DENSITIES));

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

/** Kilograms of CO₂ equivalent that a kilogram of a built-in material has cost. */
export const CO2_PER_KG: Record<string, number> = {
  Steel: 1.9,
  'Stainless Steel': 6.2,
  Aluminum: 8.2,
  Brass: 2.6,
  Copper: 3.8,
  Titanium: 35,
  'ABS Plastic': 3.5,
  'PLA Plastic': 2,
  'PETG Plastic': 3,
  'Nylon 6/6': 7.9,
  Polycarbonate: 7.6,
  Oak: 0.9,
  Pine: 0.5,
  Glass: 1.4,
  Rubber: 2.9,
  Concrete: 0.13,
};
