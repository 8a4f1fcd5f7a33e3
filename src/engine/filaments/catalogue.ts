// Printing filaments with the figures that their makers publish for printed test bars.

export interface FilamentBrand {
  id: string;
  name: string;
  site?: string;
}

/** Moduli and strengths in MPa, along the layers unless they end in z; density in g/cm³. */
export interface FilamentEntry {
  id: string;
  brand: string;
  name: string;
  /** Brand and name: the name of the material. */
  full: string;
  type: string;
  rho?: number;
  E?: number;
  strength?: number;
  Ez?: number;
  strengthZ?: number;
  Ekind?: 'bending';
  nu?: number;
  src?: string;
  /** Why it has no numbers. */
  note?: string;
  added?: string;
}

export interface FilamentCatalog {
  updated: string;
  brands: FilamentBrand[];
  filaments: FilamentEntry[];
}

export interface PartLoads {
  maxLoadN: number;
  maxLoadKg: number;
  moveMmPerKg: number;
  maxLoadAcrossN?: number;
  maxLoadAcrossKg?: number;
}

export interface FilamentTestResult {
  id: string;
  version: number;
  nu: number;
  parts: Record<'pull' | 'beam' | 'hook', PartLoads>;
}

export const hasNumbers = ({ E = 0, strength = 0 }: FilamentEntry): boolean => E > 0 && strength > 0;

export const displayName = (
  { brand, name }: Pick<FilamentEntry, 'brand' | 'name'>,
  brands: FilamentBrand[],
): string => `${brands.find(({ id }) => id === brand)?.name ?? brand} ${name}`.trim();

export async function loadCatalog(address = './filaments.json'): Promise<FilamentCatalog> {
  const answer = await fetch(address, { cache: 'no-store' });
  if (!answer.ok) throw new Error('filament list not found');
  const { updated = '', brands = [], filaments = [] }: Partial<FilamentCatalog> = await answer.json();
  return { updated, brands, filaments: filaments.map(f => ({ ...f, full: displayName(f, brands) })) };
}
