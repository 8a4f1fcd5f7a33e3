// The sizes of wires and conduits, as the trade lists them in inches.

const INCH = 25.4;
const SQUARE_INCH = 645.16;

type Size = [diameter: number, area: number];

// biome-ignore format: a table
const WIRES = new Map<string, Size>([
  ['1', [0.446, 0.1562]], ['2', [0.384, 0.1158]], ['3', [0.352, 0.0973]], ['4', [0.324, 0.0824]],
  ['6', [0.254, 0.0507]], ['8', [0.216, 0.0366]], ['10', [0.164, 0.0211]], ['12', [0.13, 0.0133]],
  ['14', [0.111, 0.0097]], ['16', [0.096, 0.0072]], ['18', [0.084, 0.0055]],
  ['1/0', [0.486, 0.1855]], ['2/0', [0.532, 0.2223]], ['3/0', [0.584, 0.2679]], ['4/0', [0.642, 0.3237]],
]);
export const AWG = [...WIRES.keys()];

export const TRADE_SIZES = ['1/2"', '3/4"', '1"', '1-1/4"', '1-1/2"', '2"'];
/** The standard bend radius of each trade size. */
const CONDUIT_BEND = [4, 4.5, 5.75, 7.25, 8.25, 9.5];

/** Outside diameter and inside area of each trade size. */
// biome-ignore format: a table
export const CONDUIT = new Map<string, { name: string; sizes: Size[] }>([
  ['emt', { name: 'EMT', sizes: [[0.706, 0.304], [0.922, 0.533], [1.163, 0.864], [1.51, 1.496], [1.74, 2.036], [2.197, 3.356]] }],
  ['rmc', { name: 'Rigid (RMC)', sizes: [[0.84, 0.314], [1.05, 0.549], [1.315, 0.887], [1.66, 1.526], [1.9, 2.071], [2.375, 3.408]] }],
  ['pvc', { name: 'PVC Sch 40', sizes: [[0.84, 0.285], [1.05, 0.508], [1.315, 0.832], [1.66, 1.453], [1.9, 1.986], [2.375, 3.291]] }],
  ['fmc', { name: 'Flex (FMC)', sizes: [[0.87, 0.317], [1.08, 0.533], [1.37, 0.817], [1.7, 1.277], [2, 1.858], [2.5, 3.269]] }],
]);

export interface CarriedWire {
  wire: string;
  awg?: string;
}

/** What a route is; `size` is the gauge of a wire or the trade size of a conduit. */
export interface RouteKind {
  kind?: string;
  size?: string;
  wireNo?: string;
  ctype?: string;
  awg?: string;
  wires?: CarriedWire[];
  od?: number;
  label?: string;
}

export interface RouteSpec {
  od: number;
  /** Of the bore, as is `area`; 0 where there is none. */
  id: number;
  area: number;
  bend: number;
  label: string;
}

export interface ConduitFill {
  n: number;
  used: number;
  area: number;
  pct: number;
  limitPct: number;
  ok: boolean;
}

export interface RouteInfo {
  kind: string;
  label: string;
  length: number;
  /** The smallest radius of a rounded corner, and the one that was asked for. */
  minBend: number | null;
  bend: number;
  od: number;
  wires: CarriedWire[];
  fill: ConduitFill | null;
  feature: string;
}

export function routeSpec(route: RouteKind): RouteSpec {
  if (route.kind === 'conduit') {
    const { name, sizes } = CONDUIT.get(route.ctype ?? '') ?? CONDUIT.get('emt')!;
    const i = Math.max(0, TRADE_SIZES.indexOf(route.size ?? ''));
    const area = sizes[i][1] * SQUARE_INCH;
    const id = Math.sqrt((4 * area) / Math.PI);
    return {
      od: sizes[i][0] * INCH,
      id,
      area,
      bend: CONDUIT_BEND[i] * INCH,
      label: `${name} ${TRADE_SIZES[i]}`,
    };
  }
  const solid = (od: number, label: string) => ({ od, id: 0, area: 0, bend: 5 * od, label });
  if (route.kind === 'cable') {
    const od = Math.max(0.5, Number(route.od) || 10);
    return solid(od, route.label || `Cable Ø${od} mm`);
  }
  const gauge = String(route.size || '14');
  const [diameter] = WIRES.get(gauge) ?? WIRES.get('14')!;
  return solid(diameter * INCH, `${gauge} AWG ${gauge === '18' || gauge === '16' ? 'TFFN' : 'THHN'}`);
}

/** The share of a conduit that so many conductors may fill. */
const fillLimit = (count: number): number => [1, 0.53, 0.31][Math.max(0, count)] ?? 0.4;

export function conduitFill(route: RouteKind): ConduitFill {
  const { area } = routeSpec(route);
  const areas = (route.wires ?? []).flatMap(
    ({ awg }) => WIRES.get(String(awg || route.awg || '14'))?.[1] ?? [],
  );
  const used = areas.reduce((sum, one) => sum + one, 0) * SQUARE_INCH;
  const limit = fillLimit(areas.length);
  const ok = !area || used <= area * limit + 1e-9;
  return {
    n: areas.length,
    used,
    area,
    pct: area && (100 * used) / area,
    limitPct: Math.round(100 * limit),
    ok,
  };
}

/** Earth is green, power black, and the other wires red up to 16 AWG. */
export function wireColor(size: string | undefined, wireNo = ''): number {
  if (/^(G|PE)/i.test(wireNo)) return 0x2e9e44;
  return !/^[LT]\d/i.test(wireNo) && Number(size) <= 16 ? 0xd02828 : 0x1d1d1d;
}

/** 3' 3.4" */
export function ftIn(mm: number): string {
  // Rounded first, or a hair under a foot would read as twelve inches.
  const tenths = Math.round((10 * mm) / INCH);
  return `${Math.floor(tenths / 120)}' ${((tenths % 120) / 10).toFixed(1)}"`;
}
