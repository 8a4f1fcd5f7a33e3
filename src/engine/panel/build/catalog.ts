// The parts that a project may be built of. Each project has its own list, begun from a few common parts.
import { type NumberKind, readNumber } from '../../../base/typed-number';
import { type CatalogPart, type ControlProject, newId } from '../../controls';

/**
 * Pairs of stored code and label, in this order. The bill looks for "tb", and the coil check for
 * "cont", "cr", "tr" and "plc", so a code cannot be renamed here alone.
 */
export const CT_KINDS = Object.entries({
  cont: 'Contactor',
  ol: 'Overload',
  fuse3: 'Fuse holder 3P',
  cb3: 'Breaker 3P',
  disc: 'Disconnect',
  vfd: 'VFD',
  cr: 'Relay',
  tr: 'Timer',
  plc: 'PLC',
  ps: 'Power supply',
  xfmr: 'Transformer',
  tb: 'Terminal block',
  door: 'Door device',
  other: 'Other',
});

const [SCHNEIDER, GENERIC] = ['Schneider Electric', '(generic)'];

// biome-ignore format: a table
const STARTER_CATALOG: readonly CatalogPart[] = ([
  ['c1', 'cont', SCHNEIDER, 'LC1D09G7', 'TeSys D contactor 9 A, 120 VAC coil', 45, 77],
  ['c2', 'cont', SCHNEIDER, 'LC1D18G7', 'TeSys D contactor 18 A, 120 VAC coil', 45, 77],
  ['c3', 'cont', SCHNEIDER, 'LC1D32G7', 'TeSys D contactor 32 A, 120 VAC coil', 55, 85],
  ['o1', 'ol', SCHNEIDER, 'LRD08', 'Overload relay 2.5–4 A', 45, 66],
  ['o2', 'ol', SCHNEIDER, 'LRD10', 'Overload relay 4–6 A', 45, 66],
  ['o3', 'ol', SCHNEIDER, 'LRD12', 'Overload relay 5.5–8 A', 45, 66],
  ['o4', 'ol', SCHNEIDER, 'LRD14', 'Overload relay 7–10 A', 45, 66],
  ['o5', 'ol', SCHNEIDER, 'LRD16', 'Overload relay 9–13 A', 45, 66],
  ['o6', 'ol', SCHNEIDER, 'LRD21', 'Overload relay 12–18 A', 45, 66],
  ['o7', 'ol', SCHNEIDER, 'LRD22', 'Overload relay 16–24 A', 45, 66],
  ['t1', 'tb', 'Phoenix Contact', '3044076', 'UT 2,5 feed-through terminal block', 5.2, 47],
  ['p1', 'plc', 'Eaton', 'EASY-E4-AC-12RC1', 'easyE4 base unit, 100–240 VAC, 8 in / 4 relay out, display', 72, 90],
  ['g1', 'cr', GENERIC, '', 'Slim interface relay, 1 C/O, 120 VAC', 16, 90],
  ['g2', 'xfmr', GENERIC, '', 'Control transformer 150 VA, 480:120 V', 100, 100],
  ['g3', 'fuse3', GENERIC, '', 'Fuse holder, 3 pole, Class CC', 54, 85],
  ['g4', 'door', GENERIC, '', '22 mm pushbutton / pilot light', 22, 22],
] as const).map(([id, kind, mfr, pn, desc, w, h]) => ({ id, kind, mfr, pn, desc, w, h, price: '', verify: true }));

/**
 * The first call writes a list into the project, so even a read may change it. Each part is
 * copied, or an edit in one project would alter the starter list for all others. A list that was
 * emptied stays empty, since only null or undefined is replaced.
 */
export const catalogOf = (project: ControlProject): CatalogPart[] =>
  (project.catalog ??= STARTER_CATALOG.map(part => ({ ...part })));

/**
 * The sizes are plain starting values to be typed over. Unlike the starter parts, a new one is not
 * marked verify.
 */
export const newPart = (): CatalogPart => ({
  id: newId('u'),
  kind: 'other',
  mfr: '',
  pn: '',
  desc: 'New part',
  w: 45,
  h: 85,
  price: '',
  verify: false,
});

/**
 * Answers null both when nothing was chosen for the tag and when the chosen id is no longer in the
 * catalog. The result is the catalog's own object, so callers may compare it by identity, and a
 * change to it changes the catalog.
 */
export function partFor(project: ControlProject, tag: string): CatalogPart | null {
  const id = project.partsByTag?.[tag];
  return (id && catalogOf(project).find(part => part.id === id)) || null;
}

/**
 * Shared by width and height; zero is accepted.
 */
const MM: NumberKind = { unit: 'mm', fixed: true, least: 0 };
/** The figures of a part, which the catalog keeps as they were typed. */
export const FIGURES = {
  w: MM,
  h: MM,
  watts: { unit: 'W', least: 0, commas: 'thousands' },
  price: { unit: '$', least: 0, commas: 'thousands' },
} satisfies Record<string, NumberKind>;

/** A typed figure, such as "$1,250.00"; null when it is blank, negative or no number. */
export function figure(typed: string | number | undefined, kind: NumberKind = FIGURES.price): number | null {
  // A missing value must become an empty text first, as String(undefined) would give the word
  // "undefined". Numbers such as the starter sizes go through the same reading as typed text.
  const { value } = readNumber(String(typed ?? ''), kind);
  // NaN is how readNumber reports a failure. Null lets callers fall back with ??, which keeps a
  // typed 0 apart from a blank: lineOf takes 0 for a missing price that way.
  return Number.isNaN(value) ? null : value;
}
