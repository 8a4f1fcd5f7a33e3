// The constants that studies solve with, and the way from any material name of the design to them.

export interface StructuralMaterial {
  name: string;
  /** MPa, as are `yield` and `uts`. */
  E: number;
  nu: number;
  /** kg/mm³ */
  rho: number;
  yield: number;
  /** W/(m·K) */
  k: number;
  /** 1/K */
  alpha?: number;
  uts?: number;
}

export type MaterialConstants = Omit<StructuralMaterial, 'name'>;

export const USUAL_ALPHA = 12e-6;
export const utsOf = (mat: Pick<StructuralMaterial, 'uts' | 'yield'>): number => mat.uts || 1.4 * mat.yield;

/** Density in g/cm³, expansion in µm/(m·K). */
function row(E: number, nu: number, density: number, strength: number, k: number, alpha = 12, uts?: number) {
  return {
    E,
    nu,
    rho: density / 1e6,
    yield: strength,
    k,
    alpha: alpha / 1e6,
    uts: utsOf({ uts, yield: strength }),
  };
}

/** The order decides between rows whose first word a name holds. */
export const MATERIALS: Record<string, MaterialConstants> = {
  Steel: row(210_000, 0.3, 7.85, 207, 50, 12, 380),
  'Stainless Steel': row(193_000, 0.3, 8, 250, 16, 17.3, 515),
  Aluminum: row(68_900, 0.33, 2.7, 275, 167, 23.6, 310),
  'Aluminum 6061': row(68_900, 0.33, 2.7, 275, 167, 23.6, 310),
  Titanium: row(114_000, 0.34, 4.43, 880, 7, 8.6, 950),
  Brass: row(100_000, 0.33, 8.5, 200, 109, 20, 340),
  Copper: row(110_000, 0.34, 8.9, 70, 390, 17, 220),
  'Cast Iron': row(110_000, 0.28, 7.2, 150, 55, 10.8, 200),
  'ABS Plastic': row(2240, 0.38, 1.06, 30, 0.2, 90, 40),
  Nylon: row(2900, 0.41, 1.15, 60, 0.25, 80, 75),
  Acrylic: row(3200, 0.37, 1.19, 70, 0.2, 70, 72),
  PLA: row(3500, 0.36, 1.25, 50, 0.13, 68, 55),
  PETG: row(2100, 0.4, 1.27, 50, 0.2, 60, 50),
  Polycarbonate: row(2300, 0.37, 1.2, 62, 0.2),
  'Circuit Board (FR4 + copper layers)': row(24_000, 0.14, 1.9, 300, 18),
  'FR4 (bare laminate)': row(22_000, 0.14, 1.85, 300, 0.3),
  'IC Package (epoxy)': row(15_000, 0.3, 1.9, 80, 0.9),
  Silicon: row(130_000, 0.28, 2.33, 120, 148),
  'Ceramic (alumina)': row(300_000, 0.22, 3.9, 250, 25),
  'Thermal Pad': row(5, 0.45, 2.5, 1, 3),
  Oak: row(11_000, 0.3, 0.72, 40, 0.17, 5, 90),
  Pine: row(9000, 0.3, 0.5, 35, 0.12, 5, 80),
  Plywood: row(8000, 0.3, 0.6, 30, 0.13, 6, 35),
  Glass: row(70_000, 0.22, 2.5, 33, 1, 9, 40),
  Rubber: row(10, 0.49, 1.1, 5, 0.16, 200, 15),
  Concrete: row(30_000, 0.2, 2.4, 3, 1.7),
};

/** Registered while the program runs, under their full names: filaments. */
export const NAMED = new Map<string, MaterialConstants>();

/** Undefined for a name that says nothing known. */
export function knownMaterial(asked: string): StructuralMaterial | undefined {
  const own = NAMED.get(asked);
  if (own) return { ...own, name: asked };
  const wanted = asked.toLowerCase().replace('fr-4', 'fr4');
  const names = Object.keys(MATERIALS);
  const words = wanted.split(/[^a-z]+/);
  const name =
    names.find(one => one.toLowerCase() === wanted) ??
    names.find(one => {
      const word = one.split(' ')[0].toLowerCase();
      // "PLA" is in every "Plastic", and "IC" in every "Ceramic": short words count only whole.
      return /^[a-z]{2,3}$/.test(word) ? words.includes(word) : wanted.includes(word);
    });
  return name ? { ...MATERIALS[name], name } : undefined;
}

export const materialFor = (name?: string | null): StructuralMaterial =>
  knownMaterial(name ?? '') ?? { ...MATERIALS.Steel, name: 'Steel' };
