// What one body costs to make, line by line. Millimetres; densities in g/cm³.
import { csvText } from '../../base/csv';
import { sub } from '../../base/vec';
import { area, attempt, bounds, edgesOf, lengthOf, volOf } from '../kernel/occt';
import type { BodyRecord, KernelShape } from '../kernel/types';
import { cylindersOf, holes } from './holes';
import type { ShopRates } from './tables';

type Line = [label: string, cost: number];

export interface CostEstimate {
  /** What the body was priced as. */
  process: string;
  /**
   * For one piece, with its share of the batch's setup; it is the sum of `lines`.
   */
  each: number;
  lines: Line[];
  /**
   * Weight of the finished body from its volume, not of the larger block it may be milled from.
   */
  kg: number;
}

/**
 * The figures that the pricing functions share, worked out once in `estimateCost`. Lengths are in
 * mm and volume in mm³.
 */
interface Job {
  shape: KernelShape;
  material: string;
  density: number;
  rates: ShopRates;
  volume: number;
  kg: number;
  size: number[];
  /** Of a kilogram. */
  price: number;
  batch: number;
}

/**
 * What the body is outranks the process asked for: purchased, welded, routed and sheet metal
 * bodies are caught in that order, and only the rest are priced by `process`. Weight goes from mm³
 * to kilograms in one step: 50,000 mm³ at 2.7 g/cm³ is 0.05 × 2.7 = 0.135 kg.
 */
export function estimateCost(
  body: Pick<BodyRecord, 'shape' | 'fastener' | 'weld' | 'route' | 'sm'>,
  process: string,
  material: string,
  density: number,
  rates: ShopRates,
): CostEstimate {
  const { shape, weld, route, sm } = body;
  const volume = volOf(shape) || 0;
  const kg = (volume / 1e6) * density;
  const box = attempt(() => bounds(shape));
  const size = box ? sub(box[1], box[0]) : [0, 0, 0];
  // At least 1, since setup costs are divided by it; a quantity of zero counts as 1 too.
  const batch = Math.max(1, rates.qty || 1);
  const job = { shape, material, density, rates, volume, kg, size, batch, price: priceOf(material, rates) };
  const priced = (as: string, lines: Line[]): CostEstimate => ({
    process: as,
    each: lines.reduce((sum, [, cost]) => sum + cost, 0),
    lines,
    kg,
  });

  if (body.fastener) return priced('purchased', [['Purchased part', rates.hardwareEach]]);
  if (weld) return priced('weldment', member(job, weld));
  if (route)
    return priced('route', [
      [`Run ${(route.length / 1000).toFixed(2)} m`, (route.length / 1000) * rates.routePerM],
    ]);
  if (sm || process === 'sheet') return priced('sheet', cutAndBent(job, sm?.t));
  return priced(process, process === 'printing' ? printed(job) : milled(job));
}

/**
 * An exact name wins; otherwise the first key in table order whose first word occurs in the name,
 * whatever the case, so "Brass rod" takes the price of Brass. With no match Steel's price stands
 * in, and 2 if the table has no Steel.
 */
function priceOf(name: string, { material: prices }: ShopRates): number {
  const key = Object.hasOwn(prices, name)
    ? name
    : Object.keys(prices).find(other => name.toLowerCase().includes(other.split(' ')[0].toLowerCase()));
  return prices[key ?? 'Steel'] ?? 2;
}

/**
 * Stock is bought with 10% to spare. The weld counts as 0.1 m once either end is not square, else
 * as 0.05 m: at 12 a metre that is 1.20 or 0.60.
 */
const member = ({ kg, price, rates }: Job, { length, ends }: { length: number; ends: string[] }): Line[] => [
  [`Stock ${length.toFixed(0)} mm (${kg.toFixed(2)} kg)`, kg * price * 1.1],
  ['2 cuts', 2 * rates.cutEach],
  ['Welding (both ends)', rates.weldPerM * (ends.some(end => end !== 'square') ? 0.1 : 0.05)],
];

const PLA_DENSITY = 1.24;

/**
 * A material that is no plastic is weighed and priced as PLA. A 50,000 mm³ aluminium block becomes
 * 50 × 1.24 = 62 g, and takes 50 / 12 + 0.25, about 4.4 hours.
 */
function printed({ material, density, volume, rates }: Job): Line[] {
  const isPlastic = /abs|nylon|pla|petg|acrylic/i.test(material);
  const grams = (volume / 1000) * (isPlastic ? density : PLA_DENSITY);
  const hours = volume / 1000 / 12 + 0.25;
  const price = rates.material[isPlastic ? material : 'PLA'] ?? 25;
  return [
    [`Filament ${grams.toFixed(0)} g${isPlastic ? '' : ' (PLA)'}`, (grams / 1000) * price],
    [`Printer ${hours.toFixed(1)} h`, hours * rates.printerHr],
    ['Removal and cleanup', rates.printLabor],
  ];
}

function cutAndBent({ shape, volume, kg, size, price, rates, batch }: Job, thickness?: number): Line[] {
  if (shape.faceted) throw new Error('a mesh body has no edges to cut along — use Convert Mesh first');
  const t = thickness || Math.max(0.5, Math.min(...size));
  // Every cut shows as an edge on either face of the sheet, and every bend as two round faces.
  const metres = (attempt(() => edgesOf(shape).reduce((sum, edge) => sum + lengthOf(edge), 0)) ?? 0) / 2000;
  // Walls of holes are cylinders too, so their faces are taken away before halving.
  const bends = Math.round((cylindersOf(shape).length - holes(shape).flatMap(hole => hole.faces).length) / 2);
  return [
    [`Sheet ${(volume / t / 1e6).toFixed(3)} m² (${kg.toFixed(2)} kg)`, kg * price * 1.25],
    [`Laser cutting ${metres.toFixed(2)} m`, metres * rates.laserPerM],
    [`${bends} ${bends === 1 ? 'bend' : 'bends'}`, bends * rates.bend],
    ['Setup (shared by the batch)', rates.smSetup / batch],
  ];
}

/**
 * The block is 2 mm larger than the body on every side. For 100 × 50 × 10 it is 104 × 54 × 14 =
 * 78,624 mm³, so 28.6 cm³ are roughed away, in about 1 minute at 30 cm³ a minute. Finishing takes
 * 0.03 minutes for each cm² of surface.
 */
function milled({ shape, material, density, volume, size, price, rates, batch }: Job): Line[] {
  const block = size.map(extent => extent + 4);
  const stock = block[0] * block[1] * block[2];
  const stockKg = (stock / 1e6) * density;
  const isSoft = /abs|nylon|acrylic|pla|petg|oak|pine|plywood/i.test(material);
  const rate = rates.mrr[/alum|brass|copper/i.test(material) ? 'aluminum' : isSoft ? 'plastic' : 'metal'];
  const cutting = (what: string, minutes: number): Line => [
    `${what} ${minutes.toFixed(1)} min`,
    (minutes / 60) * rates.machineHr,
  ];
  return [
    [
      `Stock block ${block.map(v => v.toFixed(0)).join(' × ')} mm (${stockKg.toFixed(2)} kg)`,
      stockKg * price,
    ],
    cutting('Roughing', Math.max(0, stock - volume) / 1000 / rate),
    cutting('Finishing', ((attempt(() => area(shape)) ?? 0) / 100) * 0.03),
    ['Setup (1, shared by the batch)', rates.setup / batch],
  ];
}

export interface CostRow extends CostEstimate {
  body: string;
  material: string;
}

export const totalOf = (rows: CostRow[]): number => rows.reduce((sum, row) => sum + row.each, 0);

/**
 * The last row multiplies the unrounded total by `qty`; rounding to cents happens only as each
 * figure is written.
 */
export function costCSV(rows: CostRow[], qty: number): string {
  const lines = rows.flatMap(({ body, material, process, lines, each }) =>
    [...lines, ['TOTAL EACH', each] as Line].map(([item, cost]) => [
      body,
      material,
      process,
      item,
      cost.toFixed(2),
    ]),
  );
  const total = ['', '', '', `TOTAL x${qty}`, (totalOf(rows) * qty).toFixed(2)];
  return `Part,Material,Process,Item,Cost\n${csvText([...lines, total])}`;
}
