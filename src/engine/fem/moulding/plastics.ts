// Generic data of the plastics that are moulded.

export interface MouldingPlastic {
  name: string;
  /** °C: of the melt, of the mould's wall, at which the part can be ejected, and below which nothing flows. */
  melt: number;
  mold: number;
  eject: number;
  noflow: number;
  /** The Cross law: viscosity at rest in Pa·s, critical shear stress in Pa, and the power-law index. */
  eta0: number;
  tauS: number;
  n: number;
  /** Thermal diffusivity, mm²/s. */
  alpha: number;
  /** g/cm³ */
  rho: number;
  /** % of the volume. */
  shrink: number;
  /** The longest flow that it usually fills, in wall thicknesses. */
  maxLT: number;
}

/** The order decides between rows whose first word a name begins with. */
// biome-ignore format: a table
export const PLASTICS: MouldingPlastic[] = ([
  ['ABS',                            240,  60,  90, 130, 3500,  60_000, 0.28, 0.09,  1.05, 1.6, 170],
  ['PP (polypropylene)',             230,  40,  95, 135, 2200,  28_000, 0.3,  0.08,  0.9,  4.5, 280],
  ['PE-HD (polyethylene)',           220,  35,  85, 120, 4500,  30_000, 0.4,  0.11,  0.95, 5.5, 230],
  ['PS (polystyrene)',               220,  45,  80, 125, 2800,  25_000, 0.27, 0.085, 1.05, 1.5, 220],
  ['PC (polycarbonate)',             300,  90, 125, 170,  800, 500_000, 0.2,  0.11,  1.2,  2,   100],
  ['PC/ABS',                         265,  70, 105, 150, 1800, 200_000, 0.25, 0.1,   1.13, 1.8, 130],
  ['PA6 (nylon 6)',                  260,  80, 130, 195,  400, 120_000, 0.3,  0.09,  1.13, 4,   300],
  ['PA66 GF30 (glass-filled nylon)', 290,  90, 160, 230,  650, 150_000, 0.32, 0.12,  1.36, 1.5, 180],
  ['POM (acetal)',                   205,  85, 120, 155,  850, 200_000, 0.35, 0.085, 1.41, 6,   180],
  ['PMMA (acrylic)',                 240,  65,  90, 135, 4500,  60_000, 0.25, 0.09,  1.18, 1.5, 130],
  ['PBT',                            250,  70, 125, 190,  500, 150_000, 0.3,  0.1,   1.31, 5,   230],
  ['PET',                            275, 100, 135, 215,  450, 200_000, 0.35, 0.09,  1.34, 5,   220],
  ['TPU (flexible)',                 210,  35,  70, 120, 2500,  80_000, 0.3,  0.1,   1.2,  2.5, 150],
  ['PLA',                            200,  30,  55, 110, 2400, 100_000, 0.3,  0.08,  1.25, 1.2, 150],
] as const).map(([name, melt, mold, eject, noflow, eta0, tauS, n, alpha, rho, shrink, maxLT]) =>
  ({ name, melt, mold, eject, noflow, eta0, tauS, n, alpha, rho, shrink, maxLT }));

/** Undefined for a name that says nothing known. */
export function knownPlastic(asked: string): MouldingPlastic | undefined {
  const wanted = asked.toLowerCase();
  return (
    PLASTICS.find(({ name }) => name.toLowerCase() === wanted) ??
    PLASTICS.find(({ name }) => wanted.startsWith(name.split(' ')[0].toLowerCase()))
  );
}

export const plasticFor = (name = ''): MouldingPlastic => ({ ...(knownPlastic(name) ?? PLASTICS[0]) });

/** With the temperatures that are not 0 in place of its own. It throws where they leave nothing to work out. */
export function plasticAt(name: string, melt = 0, mold = 0): MouldingPlastic {
  const usual = plasticFor(name);
  const plastic = { ...usual, melt: melt || usual.melt, mold: mold || usual.mold };
  if (plastic.melt <= plastic.noflow)
    throw new Error(`${usual.name} does not flow at ${melt} °C — the melt must be above ${usual.noflow} °C`);
  if (plastic.mold >= plastic.eject)
    throw new Error(
      `${usual.name} never gets hard enough to eject in a mold at ${mold} °C — it must be below ${usual.eject} °C`,
    );
  return plastic;
}
