// A filament as a material that studies solve with.
import type { MaterialConstants } from '../fem/materials';
import type { FilamentEntry } from './catalogue';

/** Poisson ratios, by how the name of a type begins. */
const NU: Record<string, number> = {
  PLA: 0.36,
  PETG: 0.4,
  PET: 0.4,
  ABS: 0.38,
  ASA: 0.38,
  PC: 0.37,
  PA: 0.41,
  TPU: 0.48,
  PP: 0.42,
  PPS: 0.36,
  PVA: 0.4,
  HIPS: 0.38,
};

export function nuFor(type = ''): number {
  const upper = type.toUpperCase();
  const [longest] = Object.keys(NU)
    .filter(key => upper.startsWith(key))
    .sort((a, b) => b.length - a.length);
  return NU[longest] ?? (upper.includes('NYLON') ? NU.PA : 0.38);
}

/** For a filament that has numbers. */
export const femMaterial = ({
  E = 0,
  strength = 0,
  nu = 0,
  rho,
  type,
}: FilamentEntry): MaterialConstants => ({
  E,
  nu: nu > 0 ? nu : nuFor(type),
  rho: (rho || 1.2) / 1e6,
  yield: strength,
  k: 0.2,
});

/** What the figures of a filament are worth to a study, in a line. */
export function worthOf({ full, type, Ekind, strength, strengthZ, src = '' }: FilamentEntry): string {
  // Behind the source, the catalogue says how the bars were prepared.
  const bars = src.split('; ').filter((part, i) => i && !part.startsWith('across the layers'));
  const said = [
    ...(Ekind === 'bending' ? ['the stiffness was measured in bending'] : []),
    ...bars,
    ...(/^PA/.test(type) && /\b(dry|dried)\b/.test(src)
      ? ['nylon that has drawn moisture is softer and weaker']
      : []),
    ...(strengthZ ? [`across its layers it holds ${strengthZ} MPa, not ${strength}`] : []),
  ];
  return `The figures of ${full} are its maker's, for printed test bars${said.length ? `: ${said.join('; ')}` : ''}`;
}
