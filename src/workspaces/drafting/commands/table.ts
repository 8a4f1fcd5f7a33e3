// Every command of the command line, with the short names that may be typed for it.
import type { DraftCommand } from '../command-line';
import * as annotate from './annotate';
import * as arrange from './arrange';
import * as blocks from './blocks';
import * as draw from './draw';
import * as inquire from './inquire';
import * as modify from './modify';

/**
 * The name of the command is the key in the table below, so only the further short names are
 * passed here. With none given, as for PASTECLIP, `aliases` is an empty array and not undefined.
 */
const repeated = (run: DraftCommand['run'], ...aliases: string[]): DraftCommand => ({ run, aliases });
/**
 * Differs from `repeated` only by the `once` flag. The entries that carry it change the view, step
 * through the history, open a window or act on the whole drawing, and do not draw or edit single
 * objects.
 */
const once = (run: DraftCommand['run'], ...aliases: string[]): DraftCommand => ({ run, aliases, once: true });

/**
 * No short name occurs twice here, and none equals a key. A new entry has to keep to that, or one
 * typed word would stand for two commands. The keys are also used from code, as when the board's
 * undo and redo run UNDO and REDO by name, so renaming a key means changing those callers too. The
 * entries that work through `hooks` look the function up when the command runs, and SAVEAS, DXFOUT
 * and EXPORTPDF share one hook and differ only in the format they pass.
 */
export const COMMANDS: Record<string, DraftCommand> = {
  LINE: repeated(draw.LINE, 'L'),
  PLINE: repeated(draw.PLINE, 'PL'),
  RECTANG: repeated(draw.RECTANG, 'REC', 'RECTANGLE'),
  CIRCLE: repeated(draw.CIRCLE, 'C'),
  ARC: repeated(draw.ARC, 'A'),
  ELLIPSE: repeated(draw.ELLIPSE, 'EL'),
  POLYGON: repeated(draw.POLYGON, 'POL'),
  SPLINE: repeated(draw.SPLINE, 'SPL'),
  POINT: repeated(draw.POINT, 'PO'),
  TEXT: repeated(annotate.TEXT, 'DT'),
  MTEXT: repeated(annotate.MTEXT, 'T', 'MT'),
  TEXTEDIT: repeated(annotate.TEXTEDIT, 'ED', 'DDEDIT'),
  HATCH: repeated(annotate.HATCH, 'H', 'BH'),
  DIMLINEAR: repeated(annotate.DIMLINEAR, 'DLI', 'DIM'),
  DIMALIGNED: repeated(annotate.DIMALIGNED, 'DAL'),
  DIMRADIUS: repeated(annotate.DIMRADIUS, 'DRA'),
  DIMDIAMETER: repeated(annotate.DIMDIAMETER, 'DDI'),
  DIMANGULAR: repeated(annotate.DIMANGULAR, 'DAN'),
  LEADER: repeated(annotate.LEADER, 'LE', 'MLD'),
  DIMSTYLE: repeated(annotate.DIMSTYLE, 'D'),
  ERASE: repeated(arrange.ERASE, 'E', 'DEL'),
  MOVE: repeated(arrange.MOVE, 'M'),
  COPY: repeated(arrange.COPY, 'CO', 'CP'),
  ROTATE: repeated(arrange.ROTATE, 'RO'),
  SCALE: repeated(arrange.SCALE, 'SC'),
  MIRROR: repeated(arrange.MIRROR, 'MI'),
  ARRAY: repeated(arrange.ARRAY, 'AR'),
  STRETCH: repeated(arrange.STRETCH, 'S'),
  OFFSET: repeated(modify.OFFSET, 'O'),
  TRIM: repeated(modify.TRIM, 'TR'),
  EXTEND: repeated(modify.EXTEND, 'EX'),
  FILLET: repeated(modify.FILLET, 'F'),
  CHAMFER: repeated(modify.CHAMFER, 'CHA'),
  EXPLODE: repeated(modify.EXPLODE, 'X'),
  JOIN: repeated(modify.JOIN, 'J'),
  MATCHPROP: repeated(modify.MATCHPROP, 'MA'),
  BLOCK: repeated(blocks.BLOCK, 'B'),
  INSERT: repeated(blocks.INSERT, 'I'),
  PASTECLIP: repeated(blocks.PASTECLIP),
  DIST: repeated(inquire.DIST, 'DI'),
  AREA: repeated(inquire.AREA, 'AA'),
  LIST: repeated(inquire.LIST, 'LI'),
  UNITS: repeated(inquire.UNITS, 'UN'),
  LTSCALE: repeated(inquire.LTSCALE, 'LTS'),
  ZOOM: once(inquire.ZOOM, 'Z'),
  PAN: once(inquire.PAN, 'P'),
  UNDO: once(inquire.UNDO, 'U'),
  REDO: once(inquire.REDO),
  PROPERTIES: once(inquire.PROPERTIES, 'PR', 'CH', 'MO'),
  REGEN: once(ui => ui.regenerate(), 'RE'),
  LAYER: once(({ hooks }) => hooks.layers(), 'LA'),
  OPEN: once(({ hooks }) => hooks.openFile()),
  SAVEAS: once(({ hooks }) => hooks.saveFile('dwg'), 'SAVE'),
  DXFOUT: once(({ hooks }) => hooks.saveFile('dxf')),
  EXPORTPDF: once(({ hooks }) => hooks.saveFile('pdf'), 'PLOT', 'PRINT'),
  TOSKETCH: once(({ hooks }) => hooks.toSketch()),
  NEW: once(({ hooks }) => hooks.newDrawing()),
};
