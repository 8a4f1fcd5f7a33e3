// The controllers that programs are written for, and all in which they differ.

export interface Dialect {
  id: string;
  name: string;
  /** What the Post Library says of it. */
  for: string;
  notes: string;
  extension: string;
  /** Has a tool changer, tool lengths and canned cycles; else it is of the Grbl family. */
  iso?: boolean;
  /** Between percent signs, with block numbers. */
  tape?: boolean;
  /** The program's number is an O word. */
  oWord?: boolean;
  /** Counts a dwell in milliseconds, else in seconds. */
  dwellMs?: boolean;
  /** Reads programs as LinuxCNC does: a feed per minute counts along X, Y and Z alone. */
  ngc?: boolean;
  /** Each tool change ends with the spindle at the top. */
  changesAtTop?: boolean;
}

const GRBL = { extension: 'nc' };
const TAPE = { iso: true, tape: true, oWord: true, extension: 'nc' };

// biome-ignore format: a table
const DIALECTS: Dialect[] = [
  { ...GRBL, id: 'grbl', name: 'Grbl', for: 'Hobby CNC routers running Grbl (Shapeoko, X-Carve, OpenBuilds…)', notes: 'No tool changer: one tool per file is easiest' },
  { ...TAPE, ngc: true, id: 'mach3', name: 'Mach3 Mill', for: 'PCs running Mach3 / Mach4', notes: 'Uses G43 tool length offsets', extension: 'tap' },
  { iso: true, ngc: true, id: 'linuxcnc', name: 'LinuxCNC (EMC2)', for: 'LinuxCNC / EMC2 machines', notes: 'Standard RS-274', extension: 'ngc' },
  { ...TAPE, dwellMs: true, id: 'haas', name: 'Haas', for: 'Haas mills (Next Generation Control)', notes: 'Program number O-codes, G43 H offsets', changesAtTop: true },
  { ...TAPE, dwellMs: true, id: 'fanuc', name: 'Fanuc', for: 'Fanuc-controlled mills', notes: 'Program number O-codes, G43 H offsets', changesAtTop: true },
  { ...GRBL, dwellMs: true, id: 'marlin', name: 'Marlin', for: '3D-printer style controllers running Marlin (laser / small mills)', notes: 'Grbl-style codes' },
  { ...TAPE, ngc: true, id: 'tormach', name: 'Tormach PathPilot', for: 'Tormach PathPilot (440, 770, 1100)', notes: 'G43 H offsets, tool changes with M6', extension: 'tap', oWord: false },
  { ...GRBL, id: 'shapeoko', name: 'Carbide 3D (Shapeoko)', for: 'Carbide 3D Shapeoko and Nomad (Carbide Motion)', notes: 'Grbl codes' },
  { ...GRBL, id: 'xcarve', name: 'X-Carve (Easel)', for: 'Inventables X-Carve', notes: 'Grbl codes' },
  { iso: true, dwellMs: true, id: 'generic', name: 'Generic ISO', for: 'Any ISO G-code control', notes: 'Plain G-code with no machine-specific extras', extension: 'tap' },
];

export const POSTS = new Map(DIALECTS.map(dialect => [dialect.id, dialect]));

export function dialectOf(id = 'grbl'): Dialect {
  const dialect = POSTS.get(id);
  if (!dialect) throw new Error(`There is no post "${id}" (${[...POSTS.keys()].join(', ')})`);
  return dialect;
}
