// What a board house needs: the Gerber layers and the drill file of a board, and the package with its lists.
import { counted } from '../../../base/words';
import { zip2 } from '../../../base/zip';
import { beyondEdge } from '../beyond-edge';
import { layersMeet } from '../copper';
import { drc } from '../drc';
import { erc, forgottenPins } from '../erc';
import { placeOf } from '../geometry';
import { deviceById, footprintOf, ROUND_SLOTS } from '../library/registry';
import { allPads, boardOutline } from '../placement';
import { ratsnest } from '../ratsnest';
import type { Board, ElecIssue, ElectronicsDocument, Side } from '../types';
import { excellon } from './drill';
import { distinctCorners, Layer } from './layer';
import { bomCSV, boughtParts, pnpCSV } from './lists';
import { drawPours } from './pours';
import { legend } from './silk';

/** The solder mask stays this far from a pad. */
const MASK_MARGIN = 0.05;
const SILK_WIDTH = 0.15;
const EDGE_WIDTH = 0.1;

type Draw = (layer: Layer, brd: Board, side: Side) => void;

const padsOn = (brd: Board, side: Side) => allPads(brd).filter(pad => layersMeet(pad.layer, side));

const copper: Draw = (layer, brd, side) => {
  const pads = padsOn(brd, side);
  drawPours(layer, brd, pads, side);
  for (const pad of pads) layer.pad(pad);
  for (const trace of brd.traces) if (trace.layer === side) layer.line(trace.a, trace.b, trace.w);
  for (const via of brd.vias) layer.disc(placeOf(via), via.d);
};

const mask: Draw = (layer, brd, side) => {
  for (const pad of padsOn(brd, side)) layer.pad(pad, MASK_MARGIN);
  if (brd.tentVias === false) for (const via of brd.vias) layer.disc(placeOf(via), via.d + 2 * MASK_MARGIN);
};

const silkscreen: Draw = (layer, brd, side) => {
  for (const [a, b] of legend(brd, side)) layer.line(a, b, SILK_WIDTH);
};

const edge: Draw = (layer, brd) => {
  const corners = distinctCorners(boardOutline(brd));
  for (const [i, p] of corners.entries()) layer.line(p, corners[(i + 1) % corners.length], EDGE_WIDTH);
};

const LAYERS: [ending: string, title: string, draw: Draw, side: Side][] = [
  ['F_Cu.gtl', 'Copper,L1,Top', copper, 'top'],
  ['B_Cu.gbl', 'Copper,L2,Bot', copper, 'bottom'],
  ['F_Mask.gts', 'Soldermask,Top', mask, 'top'],
  ['B_Mask.gbs', 'Soldermask,Bot', mask, 'bottom'],
  ['F_SilkS.gto', 'Legend,Top', silkscreen, 'top'],
  ['B_SilkS.gbo', 'Legend,Bot', silkscreen, 'bottom'],
  ['Edge_Cuts.gko', 'Profile,NP', edge, 'top'],
];

/** File texts by name. */
export function gerberLayers(brd: Board, name = 'board'): Map<string, string> {
  const files = new Map<string, string>();
  for (const [ending, title, draw, side] of LAYERS) {
    const layer = new Layer();
    draw(layer, brd, side);
    files.set(`${name}-${ending}`, layer.text(title));
  }
  return files.set(`${name}.drl`, excellon(brd));
}

export function fabPackage({ sch, brd }: ElectronicsDocument, designName: string) {
  const name = (designName || 'board').replace(/[^\w.-]+/g, '_');
  const files = gerberLayers(brd, name)
    .set(`${name}-BOM.csv`, bomCSV(sch))
    .set(`${name}-PnP.csv`, pnpCSV(brd));
  return { name: `${name}-gerbers.zip`, files: [...files.keys()], zip: zip2([...files], new Date()) };
}

const MOST_NAMED = 5;

const named = (names: string[]) =>
  names.slice(0, MOST_NAMED).join(', ') + (names.length > MOST_NAMED ? ', …' : '');

/** What speaks against ordering the board as it is. */
export function objections({ sch, brd }: ElectronicsDocument): string[] {
  const { parts, traces, zones, holes } = brd;
  const found = [parts, traces, zones, holes].some(list => list.length) ? [] : ['The board is empty'];
  const errorsIn = (issues: ElecIssue[]) => issues.filter(issue => issue.kind === 'error').length;
  for (const [check, errors] of [
    ['DRC', errorsIn(drc(brd))],
    ['ERC', errorsIn(erc(sch))],
  ] as const)
    if (errors) found.push(`${check} has ${counted(errors, 'error')}`);
  const { airwires, unrouted } = ratsnest(brd);
  const nets = [...new Set(airwires.map(airwire => airwire.net))];
  if (unrouted) found.push(`${counted(unrouted, 'airwire')} still unrouted (${named(nets)})`);
  const open = forgottenPins(sch);
  if (open.length) found.push(`${named(open)} ${open.length > 1 ? 'are' : 'is'} joined to no other pin`);
  // Such a part never comes onto the board, so no airwire tells of it.
  const bare = boughtParts(sch).flatMap(part => (footprintOf(part) ? [] : part.ref));
  if (bare.length) found.push(`${named(bare)} ${bare.length > 1 ? 'have' : 'has'} no footprint`);
  const slotted = brd.parts.flatMap(({ ref, dev }) =>
    deviceById(dev)?.notes?.includes(ROUND_SLOTS) ? ref : [],
  );
  if (slotted.length)
    found.push(`the slots of ${named(slotted)} are drilled as round holes, which flat pins may not fit`);
  const cut = [...new Set(beyondEdge(brd).map(({ name }) => name))];
  if (cut.length)
    found.push(`${named(cut)} ${cut.length > 1 ? 'reach' : 'reaches'} beyond the edge of the board`);
  return found;
}
