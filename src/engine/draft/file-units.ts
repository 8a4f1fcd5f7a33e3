// The units in which DXF and DWG files may be, by their number in the header variable $INSUNITS.

export interface FileUnit {
  /** Of many of them. */
  name: string;
  /** Millimetres in one. */
  mm: number;
}

const SURVEY_FOOT = 1_200_000 / 3937;

// biome-ignore format: a table
const FILE_UNITS = new Map<number, FileUnit>([
  [1, { name: 'inches', mm: 25.4 }],
  [2, { name: 'feet', mm: 304.8 }],
  [3, { name: 'miles', mm: 1_609_344 }],
  [4, { name: 'millimetres', mm: 1 }],
  [5, { name: 'centimetres', mm: 10 }],
  [6, { name: 'metres', mm: 1000 }],
  [7, { name: 'kilometres', mm: 1e6 }],
  [8, { name: 'microinches', mm: 0.000_025_4 }],
  [9, { name: 'mils', mm: 0.0254 }],
  [10, { name: 'yards', mm: 914.4 }],
  [11, { name: 'ångströms', mm: 1e-7 }],
  [12, { name: 'nanometres', mm: 1e-6 }],
  [13, { name: 'microns', mm: 0.001 }],
  [14, { name: 'decimetres', mm: 100 }],
  [15, { name: 'decametres', mm: 10_000 }],
  [16, { name: 'hectometres', mm: 100_000 }],
  [17, { name: 'gigametres', mm: 1e12 }],
  [18, { name: 'astronomical units', mm: 149_597_870_700_000 }],
  [19, { name: 'light years', mm: 9.460_730_472_580_8e18 }],
  [20, { name: 'parsecs', mm: 3.085_677_581_491_367e19 }],
  [21, { name: 'US survey feet', mm: SURVEY_FOOT }],
  [22, { name: 'US survey inches', mm: SURVEY_FOOT / 12 }],
  [23, { name: 'US survey yards', mm: 3 * SURVEY_FOOT }],
  [24, { name: 'US survey miles', mm: 5280 * SURVEY_FOOT }],
]);

/** None where a file does not say it: its numbers count as millimetres. */
export const fileUnit = (number: number): FileUnit | undefined => FILE_UNITS.get(number);
