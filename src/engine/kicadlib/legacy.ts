// Reads a symbol library of the old line format (.lib), whose lengths are mils. Only the first unit is drawn.
import { toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { round3, roundPoint } from '../elec/geometry';
import {
  addRect,
  dropRepeatedPins,
  emptyBody,
  gridFit,
  type ImportedSymbol,
  identityOf,
  NO_PARTS,
  pinEnds,
  type SymbolBody,
  symbolOf,
} from './body';
import { bareName, numberOf } from './sexpr';
import { linesThrough, swept } from './strokes';

/**
 * Millimetres in a mil: the usual pin spacing of 100 mils becomes 2.54.
 */
const MIL = 0.0254;
// biome-ignore format: a table
const DIRECTIONS = new Map<string, Vec2>([['L', [-1, 0]], ['U', [0, 1]], ['D', [0, -1]]]);
/** Where each kind of item names its unit; its body style comes next. */
const UNIT_AT = new Map(Object.entries({ S: 5, P: 2, C: 4, A: 6, X: 9 }));

function addItem(body: SymbolBody, tokens: string[]): void {
  // A missing or unreadable token counts as 0, so a short line gives zeros here, not NaN.
  const number = (k: number) => numberOf(tokens[k]);
  const point = (k: number): Vec2 => [number(k) * MIL, number(k + 1) * MIL];
  const stroke = (points: Vec2[]) => {
    for (const line of linesThrough(points)) body.lines.push(line);
  };
  const [kind, name, pinNumber] = tokens;
  const unitAt = UNIT_AT.get(kind);
  // Unit 0 and body style 0 mean "common to all", so only numbers above 1 are turned away. Kinds
  // that the table lacks are skipped.
  if (!unitAt || tokens.length < unitAt || number(unitAt) > 1 || number(unitAt + 1) > 1) return;
  if (kind === 'S') addRect(body, point(1), point(3));
  if (kind === 'C') body.circles.push([...roundPoint(point(1)), round3(Math.abs(number(3)) * MIL)]);
  // The stated count is capped by the coordinates really present, so a wrong count can neither
  // read past the line nor ask for a huge array. Five tokens come before the first point.
  if (kind === 'P')
    stroke(Array.from({ length: Math.min(number(1), (tokens.length - 5) / 2) }, (_, k) => point(5 + 2 * k)));
  if (kind === 'A') {
    // Angles are in tenths of a degree, and the arc takes the shorter way round. From 1700 to
    // -1700 the turn is -340°, which becomes a sweep of 20°.
    const turn = ((number(5) - number(4)) / 10) % 360;
    const sweep = Math.abs(turn) > 180 ? turn - 360 * Math.sign(turn) : turn;
    stroke(swept(point(1), number(3) * MIL, toRadians(number(4) / 10), toRadians(sweep), 8));
  }
  // A pin to the right has no entry in the table of directions and gets the fallback [1, 0].
  if (kind === 'X')
    body.pins.push({
      n: pinNumber === '~' ? name : pinNumber,
      name: name === '~' ? '' : name,
      ...pinEnds(point(3), DIRECTIONS.get(tokens[6]) ?? [1, 0], number(5) * MIL),
      type: 'passive',
      hidden: !!tokens[12]?.startsWith('N'),
    });
}

/** The lines from DEF to before ENDDEF. */
function readPart([definition, ...lines]: string[][]): ImportedSymbol {
  const drawn = emptyBody();
  let [footprintHint, isDrawing] = ['', false];
  for (const tokens of lines) {
    if (tokens[0] === 'F2') footprintHint = bareName((tokens[1] ?? '').replaceAll('"', ''));
    else if (tokens[0] === 'DRAW' || tokens[0] === 'ENDDRAW') isDrawing = tokens[0] === 'DRAW';
    else if (isDrawing) addItem(drawn, tokens);
  }
  const units = numberOf(definition[7]);
  const notes = units > 1 ? [`This part has ${units} units. Kelderon uses the first one.`] : [];
  const body = gridFit(drawn, notes);
  dropRepeatedPins(body);
  const name = bareName((definition[1] ?? '').replace(/^~/, ''));
  const identity = identityOf(name, definition[2] ?? '');
  return {
    ...identity,
    value: name,
    symbol: symbolOf(body),
    footprintHint,
    description: '',
    datasheet: '',
    notes,
  };
}

export function readLegacySymbols(text: string): ImportedSymbol[] {
  const parts: ImportedSymbol[] = [];
  let open: string[][] | null = null;
  for (const line of text.split('\n')) {
    // A quoted text stays one token even with blanks in it. The carriage return of a Windows line
    // end counts as a blank and drops out.
    const tokens = line.match(/"[^"]*"|\S+/g);
    if (!tokens) continue;
    if (tokens[0] === 'DEF') open = [];
    // The DEF line itself is stored first, where readPart expects it. Lines outside a part are
    // ignored, and a part that never reaches ENDDEF is not returned.
    if (tokens[0] !== 'ENDDEF') open?.push(tokens);
    else if (open) {
      parts.push(readPart(open));
      open = null;
    }
  }
  if (!parts.length) throw new Error(NO_PARTS);
  return parts;
}
