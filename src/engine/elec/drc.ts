// The design rule check of a board, on the true shapes of its copper. Pours keep clear of what is foreign by
// themselves; only their way beyond the edge is looked at.
import { addTo } from '../../base/maps';
import type { Vec2 } from '../../base/vec';
import { mid } from '../../base/vec2';
import { capital, counted } from '../../base/words';
import { beyondEdge } from './beyond-edge';
import { type CopperShape, discShape, layersMeet, padShape, shapeGap, traceShape } from './copper';
import { forMeetingBoxes, placeOf, pointInPoly, segInter } from './geometry';
import { missingSigns } from './fab/font';
import { textStrokes } from './fab/silk';
import { footprintOf, hasLostPackage } from './library/registry';
import { alikeNames, alikeText, pinKey } from './nets';
import { allPads, boardOutline, padCentre, partPads } from './placement';
import { ratsnest } from './ratsnest';
import type { Board, BoardHole, BoardPad, BoardPart, BoardText, ElecIssue, Side, Trace, Via } from './types';

type Piece = { shape: CopperShape; layer: Side | 'both' } & (
  | { kind: 'trace'; of: Trace }
  | { kind: 'pad'; of: BoardPad }
  | { kind: 'via'; of: Via }
  | { kind: 'hole'; of: BoardHole }
);

const error = (text: string, at: Vec2): ElecIssue => ({ kind: 'error', text, at });
const padName = (pad: BoardPad) => `${pad.ref} pad ${pad.n}`;

/** Parts that lie beside the board, or with a pad over its edge. */
export function partsOutside(brd: Board): BoardPart[] {
  const outline = boardOutline(brd);
  return brd.parts.filter(part => partPads(part).some(pad => !pointInPoly(padCentre(pad), outline)));
}

/** An empty list is a clean board. */
export function drc(brd: Board): ElecIssue[] {
  const pads = allPads(brd);
  const outline = boardOutline(brd);
  const close = tooClose(brd, pads);
  const closeTo = (item: object) => close.get(item) ?? [];

  const issues = [
    ...brd.traces.flatMap(trace => [...traceFaults(trace, brd, outline), ...closeTo(trace)]),
    ...pads.flatMap(closeTo),
    ...partsOutside(brd).map(part => error(`${part.ref} is outside the board outline`, placeOf(part))),
    ...overEdge(brd),
    ...brd.vias.flatMap(closeTo),
    ...drilledAway(brd, pads),
    ...withoutPad(brd, pads),
    ...brd.parts.filter(hasLostPackage).map(lostPackage),
    ...alike(brd, pads),
    ...brd.texts.flatMap(text => textFaults(text, outline)),
  ];
  const { airwires, unrouted } = ratsnest(brd, pads);
  if (unrouted)
    issues.push({
      kind: 'warning',
      text: `${counted(unrouted, 'airwire')} still unrouted`,
      at: airwires[0].a,
    });
  return issues;
}

/** Traces that leave the board have an error of their own. */
const overEdge = (brd: Board): ElecIssue[] =>
  beyondEdge(brd)
    .filter(({ isTrace }) => !isTrace)
    .map(({ name, at }) => ({
      kind: 'warning',
      text: `${capital(name)} reaches beyond the edge of the board`,
      at,
    }));

function traceFaults({ net, w, a, b }: Trace, { rules }: Board, outline: Vec2[]): ElecIssue[] {
  const faults: string[] = [];
  if (w < rules.minWidth - 1e-9) faults.push(`is ${w} mm wide (min ${rules.minWidth})`);
  // With both ends on the board it can still cross a notch.
  const crossesEdge = outline.some((corner, i) => segInter(a, b, corner, outline.at(i - 1)!));
  if (crossesEdge || !pointInPoly(a, outline) || !pointInPoly(b, outline)) faults.push('leaves the board');
  return faults.map(fault => error(`Trace on ${net ?? 'no net'} ${fault}`, a));
}

/** The hole of a via or pad takes its copper away when it is as wide. */
function drilledAway({ vias }: Board, pads: BoardPad[]): ElecIssue[] {
  const text = (what: string) => `${what} has no copper left around its hole`;
  return [
    ...vias.filter(via => via.drill >= via.d).map(via => error(text(`Via ${via.net ?? '?'}`), placeOf(via))),
    ...pads
      .filter(pad => pad.net && (pad.drill ?? 0) >= Math.min(pad.w, pad.h))
      .map(pad => error(text(padName(pad)), padCentre(pad))),
  ];
}

/** Pins that the schematic joins and the part's package does not have. */
function withoutPad({ parts, nets = [] }: Board, pads: BoardPad[]): ElecIssue[] {
  const present = new Set(pads.map(pad => pinKey({ ref: pad.ref, pin: pad.n })));
  const placed = new Map(parts.map(part => [part.ref, part]));
  return nets
    .filter(({ pins }) => pins.length > 1)
    .flatMap(({ name, pins }) =>
      pins.flatMap(([ref, pin]) => {
        const part = placed.get(ref);
        return part && !present.has(pinKey({ ref, pin }))
          ? [error(`${ref} pin ${pin} is on ${name}, but its package has no such pad`, placeOf(part))]
          : [];
      }),
    );
}

function lostPackage(part: BoardPart): ElecIssue {
  const built = footprintOf(part)?.id;
  const instead = built ? `, and ${built} is built instead` : '';
  const text = `${part.ref} was given the package ${part.fp}, which its device no longer has${instead}: choose its package anew`;
  return { kind: 'warning', text, at: placeOf(part) };
}

function alike({ nets = [], traces, vias, zones }: Board, pads: BoardPad[]): ElecIssue[] {
  const used = [
    ...nets.map(net => net.name),
    ...[...pads, ...traces, ...vias, ...zones].map(copper => copper.net),
  ];
  const names = [...new Set(used)].filter(name => name !== null);
  return alikeNames(names.map(name => ({ names: [name] }))).map(found => {
    const pad = pads.find(({ net }) => net === found.at(-1));
    return error(
      alikeText(found),
      pad ? padCentre(pad) : (zones.find(({ net }) => net === found.at(-1))?.pts[0] ?? [0, 0]),
    );
  });
}

function textFaults(text: BoardText, outline: Vec2[]): ElecIssue[] {
  const faults: string[] = [];
  if (
    textStrokes(text)
      .flat()
      .some(p => !pointInPoly(p, outline))
  )
    faults.push(`runs off the ${text.layer} of the board`);
  const missing = missingSigns(text.text);
  if (missing) faults.push(`is printed with dashes for ${missing}`);
  return faults.map(fault => ({ kind: 'warning', text: `Text "${text.text}" ${fault}`, at: placeOf(text) }));
}

/** Closer than this is joined, whatever the rule. */
const JOINED = 0.001;

/** The breaches of the clearance, each listed under the earlier of its two records. */
function tooClose(brd: Board, pads: BoardPad[]): Map<object, ElecIssue[]> {
  const pieces: Piece[] = [
    ...brd.traces.map((of): Piece => ({ kind: 'trace', of, shape: traceShape(of), layer: of.layer })),
    ...pads.map((of): Piece => ({ kind: 'pad', of, shape: padShape(of), layer: of.layer })),
    ...brd.vias.map((of): Piece => ({ kind: 'via', of, shape: discShape(of), layer: 'both' })),
    ...brd.holes.map((of): Piece => ({ kind: 'hole', of, shape: discShape(of), layer: 'both' })),
  ];
  const clearance = Math.max(brd.rules.clearance, JOINED);
  const found: { i: number; j: number; issue: ElecIssue }[] = [];
  const boxes = pieces.map(piece => piece.shape.box);
  forMeetingBoxes(boxes, clearance, (i, j) => {
    if (!layersMeet(pieces[i].layer, pieces[j].layer)) return;
    const gap = shapeGap(pieces[i].shape, pieces[j].shape);
    const issue = gap < clearance - 1e-6 && breach(pieces[i], pieces[j], `${Math.max(0, gap).toFixed(2)} mm`);
    if (issue) found.push({ i, j, issue });
  });

  const lists = new Map<object, ElecIssue[]>();
  for (const { i, issue } of found.sort((a, b) => a.i - b.i || a.j - b.j)) addTo(lists, pieces[i].of, issue);
  return lists;
}

/** Null where the two may touch. `a` comes before `b` in the order trace, pad, via, hole. */
function breach(a: Piece, b: Piece, gap: string): ElecIssue | null {
  if (a.kind === 'hole') return null;
  const net = a.of.net ?? '?';
  if (b.kind === 'hole') {
    const what = a.kind === 'pad' ? padName(a.of) : `${a.kind === 'via' ? 'Via' : 'Trace'} ${net}`;
    return error(`${what} too close to a hole (${gap})`, placeOf(b.of));
  }
  // Loose traces and vias count as one net; a pad without a net is a pin that must stay open.
  if (a.of.net === b.of.net && (a.of.net || (a.kind !== 'pad' && b.kind !== 'pad'))) return null;

  if (a.kind === 'trace') {
    if (b.kind === 'trace')
      return error(
        `Clearance ${gap} between ${net} and ${b.of.net ?? '?'} (${a.layer})`,
        mid(a.of.a, a.of.b),
      );
    if (b.kind === 'pad')
      return error(`Trace ${net} too close to ${padName(b.of)} (${gap})`, padCentre(b.of));
    return error(`Trace ${net} too close to a ${b.of.net ?? ''} via`, placeOf(b.of));
  }
  if (a.kind === 'via') return error('Vias of different nets too close', placeOf(a.of));
  if (b.kind === 'via')
    return error(`Via ${b.of.net ?? '?'} too close to ${padName(a.of)} (${gap})`, placeOf(b.of));
  if (b.kind !== 'pad' || padName(a.of) === padName(b.of)) return null;
  return error(
    `${padName(a.of)} and ${padName(b.of)} overlap or are too close`,
    mid(padCentre(a.of), padCentre(b.of)),
  );
}
