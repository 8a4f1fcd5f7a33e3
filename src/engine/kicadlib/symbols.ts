// Reads a symbol library (.kicad_sym). The units of a part are stacked into one symbol.
import { addTo } from '../../base/maps';
import type { Vec2 } from '../../base/vec';
import { counted } from '../../base/words';
import { round3, roundPoint, SCHEMATIC_GRID } from '../elec/geometry';
import {
  addRect,
  drawInto,
  dropRepeatedPins,
  emptyBody,
  extentOf,
  gridFit,
  type ImportedSymbol,
  identityOf,
  NO_PARTS,
  pinEnds,
  type SymbolBody,
  symbolOf,
} from './body';
import {
  bareName,
  child,
  childPoint,
  children,
  childText,
  isList,
  type List,
  numberOf,
  parseSexpr,
  pointsOf,
  textOf,
} from './sexpr';
import { arcPts, linesThrough } from './strokes';

/**
 * Also ends the search when parts extend each other in a circle.
 */
const MOST_ANCESTORS = 5;
const UNIT_GAP = 2 * SCHEMATIC_GRID;
/**
 * 270 is not listed: it falls to the default [0, -1] in addPin, as does an angle that is no
 * quarter turn.
 */
const DIRECTIONS: Record<number, Vec2> = { 0: [1, 0], 90: [0, 1], 180: [-1, 0] };

function addPin(body: SymbolBody, pin: List): void {
  const at = child(pin, 'at');
  if (!at) return;
  // The remainder is taken twice because it keeps the sign in JavaScript: -90 stays -90, and
  // adding 360 makes it 270.
  const direction = DIRECTIONS[((numberOf(at[3]) % 360) + 360) % 360] ?? [0, -1];
  const name = childText(pin, 'name');
  // A pin without a number goes by its name, or else by its place in the list, so that it can
  // still be told apart. The search for "hide" finds only the bare word; a quoted text is an
  // object and does not match.
  body.pins.push({
    n: childText(pin, 'number') || name || String(body.pins.length + 1),
    name: name === '~' ? '' : name,
    ...pinEnds(childPoint(pin, 'at')!, direction, numberOf(child(pin, 'length')?.[1])),
    type: textOf(pin[1]) || 'passive',
    hidden: pin.includes('hide') || childText(pin, 'hide') === 'yes',
  });
}

function addItem(body: SymbolBody, item: List): void {
  const point = (name: string) => childPoint(item, name);
  const stroke = (points: Vec2[]) => {
    for (const line of linesThrough(points)) body.lines.push(line);
  };
  const kind = item[0];
  if (kind === 'pin') addPin(body, item);
  else if (kind === 'polyline' || kind === 'bezier') stroke(pointsOf(item));
  else if (kind === 'circle') {
    const [centre, radius] = [point('center'), child(item, 'radius')];
    if (centre && radius) body.circles.push([...roundPoint(centre), round3(Math.abs(numberOf(radius[1])))]);
  } else if (kind === 'text') {
    const [at, text] = [point('at'), textOf(item[1])];
    if (at && text) body.texts.push([...roundPoint(at), text.slice(0, 40), 1.4]);
  } else {
    const [start, mid, end] = ['start', 'mid', 'end'].map(point);
    if (!start || !end) return;
    if (kind === 'rectangle') addRect(body, start, end);
    if (kind === 'arc') stroke(mid ? arcPts(start, mid, end) : [start, end]);
  }
}

/**
 * Draws several lists into one body, in the order given. Their bare words and quoted names are
 * passed over.
 */
function unitBody(lists: List[]): SymbolBody {
  const body = emptyBody();
  for (const list of lists) for (const item of list) if (isList(item)) addItem(body, item);
  return body;
}

/** In their order, each with what is common to all. Alternative body styles are left out. */
function unitsOf(source: List): SymbolBody[] {
  const nested = children(source, 'symbol');
  if (!nested.length) return [unitBody([source])];
  const units = new Map<number, List[]>();
  for (const part of nested) {
    // Nested names end in unit and body style: "Dual_2_1" is unit 2 in style 1. A name without
    // such an ending counts as unit 1, style 1.
    const [, unit = 1, style = 1] = /_(\d+)_(\d+)$/.exec(textOf(part[1])) ?? [];
    if (Number(style) <= 1) addTo(units, Number(unit), part);
  }
  const common = units.get(0) ?? [];
  // Unit 0 is what the others share, so it is not a unit of its own here. It is drawn alone only
  // if no numbered unit exists.
  const own = [...units].filter(([unit]) => unit).sort(([a], [b]) => a - b);
  return own.length ? own.map(([, lists]) => unitBody([...lists, ...common])) : [unitBody(common)];
}

/**
 * Draws the later units into the first body, which is changed and returned. Each goes below the
 * one before.
 */
function stacked([first, ...rest]: SymbolBody[]): SymbolBody {
  let bottom = extentOf(first)[1];
  for (const unit of rest) {
    const [, low, , top] = extentOf(unit);
    // Rounding down to whole grid steps widens the gap if need be and keeps pins that were on the
    // grid on it. With a bottom at -2.54, a top at 5.08 and a gap of 5.08, the shift is -12.7, or
    // 5 steps. The tiny addition keeps a rounding error from costing one more step.
    const dy = Math.floor((bottom - top - UNIT_GAP) / SCHEMATIC_GRID + 1e-9) * SCHEMATIC_GRID;
    drawInto(first, unit, 0, dy);
    bottom = low + dy;
  }
  return first;
}

/** The part that a derived part has its drawing from. */
function drawingSource(part: List, byName: Map<string, List>, notes: string[]): List {
  // Follows "extends" from part to part. If a link is missing, the part itself is returned, not
  // the last ancestor found, and the note tells why its drawing may be empty.
  let source = part;
  for (let step = 0; step < MOST_ANCESTORS && child(source, 'extends'); step++) {
    const name = childText(source, 'extends');
    if (!byName.has(name)) {
      notes.push(`Its drawing lives in another part (${name}) that is not in this file.`);
      return part;
    }
    source = byName.get(name)!;
  }
  return source;
}

function readPart(part: List, byName: Map<string, List>): ImportedSymbol {
  const notes: string[] = [];
  const source = drawingSource(part, byName, notes);
  const units = unitsOf(source);
  if (units.length > 1)
    notes.push(`This part has ${units.length} units. Kelderon draws them together as one symbol.`);
  const body = gridFit(stacked(units), notes);
  const merged = dropRepeatedPins(body);
  if (merged) notes.push(`${counted(merged, 'repeated pin number')} merged.`);
  if (!body.pins.length) notes.push('This symbol has no pins.');

  // The part's own properties come last and so replace those of the same name from the source.
  // Parts in between on a longer chain are not consulted.
  const listed = [source, part].flatMap(list => children(list, 'property'));
  const properties = new Map(listed.map(([, key, value]) => [textOf(key), textOf(value)]));
  const property = (key: string) => properties.get(key) ?? '';
  const [name, sourceName] = [part, source].map(list => bareName(textOf(list[1])));
  // An inherited value that merely repeats the source's name would mislabel a derived part, so its
  // own name is used. Only web addresses are kept as datasheets; other texts become empty.
  return {
    ...identityOf(name, property('Reference')),
    value: (property('Value') !== sourceName && property('Value')) || name,
    symbol: symbolOf(body),
    footprintHint: bareName(property('Footprint')),
    description: property('ki_description') || property('Description'),
    datasheet: /^https?:/i.test(property('Datasheet')) ? property('Datasheet') : '',
    notes,
  };
}

export function readSymbols(text: string): ImportedSymbol[] {
  const root = parseSexpr(text);
  if (root[0] !== 'kicad_symbol_lib') throw new Error('This is not a KiCad symbol library (.kicad_sym)');
  const parts = children(root, 'symbol');
  if (!parts.length) throw new Error(NO_PARTS);
  // Keyed by the full name, library prefix included, because "extends" is looked up exactly as
  // written. Of two parts with the same name, the later one is found.
  const byName = new Map(parts.map(part => [textOf(part[1]), part]));
  return parts.map(part => readPart(part, byName));
}
