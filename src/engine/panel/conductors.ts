// Conductor sizes and standard protective devices, after the NEC. Currents are in amperes.

/** Copper at 75 °C; the three smallest are held to the limits of 240.4(D). From 250 up a size is in kcmil. */
// biome-ignore format: a table
export const WIRES: readonly [size: string, amps: number][] = [
  ['14', 15], ['12', 20], ['10', 30], ['8', 50], ['6', 65], ['4', 85], ['3', 100], ['2', 115], ['1', 130],
  ['1/0', 150], ['2/0', 175], ['3/0', 200], ['4/0', 230],
  ['250', 255], ['300', 285], ['350', 310], ['400', 335], ['500', 380],
];
export const SIZES = WIRES.map(([size]) => size);

const bySize = <T>(values: T[]) => new Map(SIZES.map((size, i) => [size, values[i]]));

const COPPER = new Map(WIRES);
// biome-ignore format: a table
const ALUMINUM = bySize([null, 15, 25, 40, 50, 65, 75, 90, 100, 120, 135, 155, 180, 205, 230, 250, 270, 310]);

/** Areas in circular mils: Chapter 9, Table 8. */
// biome-ignore format: a table
export const CMIL = bySize([
  4110, 6530, 10380, 16510, 26240, 41740, 52620, 66360, 83690, 105600, 133100, 167800, 211600,
  250000, 300000, 350000, 400000, 500000,
]);

// biome-ignore format: a table
export const BREAKERS = [
  15, 20, 25, 30, 35, 40, 45, 50, 60, 70, 80, 90, 100, 110, 125, 150, 175, 200, 225, 250, 300, 350, 400,
];
export const BREAKER_SIZES = [...BREAKERS, 450, 500, 600, 700];
export const STD_FUSE = [1, 1.6, 2, 2.5, 3, 3.5, 4, 5, 6, 8, 10, 12, 15, 17.5, ...BREAKERS.slice(1)];

export const nextStd = (amps: number, sizes: number[]): number =>
  sizes.find(size => size >= amps - 1e-9) ?? sizes.at(-1)!;
export const prevStd = (amps: number, sizes: number[]): number =>
  sizes.findLast(size => size <= amps + 1e-9) ?? sizes[0];

/** The size in a text such as "12 AWG" or "1/0 AL". */
export const wireSize = (text: string): string => text.replace(/\s*(awg|kcmil|mcm|cu|al)\s*/gi, '').trim();
export const isAluminum = (text: string): boolean => /al/i.test(text);

export const wireAmps = (text: string): number | null =>
  (isAluminum(text) ? ALUMINUM : COPPER).get(wireSize(text)) ?? null;

/** "#10", "10 AWG" and "10 cu" are all "10". What is no copper size of the table stays as it is. */
export function plainSize(text: string): string {
  const size = wireSize(text.replace(/^\s*#/, ''));
  return COPPER.has(size) && !isAluminum(text) ? size : text;
}

/** Why a text is no conductor size. Several to a phase are written "(2) 3/0". */
export function wireProblem(text: string): string | undefined {
  const one = plainSize(text.trim().replace(/^(\(\d+\)|\d+\s*[x×])\s*/i, ''));
  return !one || wireAmps(one)
    ? undefined
    : `"${text.trim()}" is no wire size: write 14, 12, 10 … 4/0, 250 …`;
}

const inKcmil = (size: string) => /^\d{3}$/.test(size);

/** "12 AWG", "250 kcmil". */
export const sizeName = (size: string): string => `${size} ${inKcmil(size) ? 'kcmil' : 'AWG'}`;
/** "#12", "250 kcmil". */
export const sizeMark = (size: string): string => (inKcmil(size) ? sizeName(size) : `#${size}`);
