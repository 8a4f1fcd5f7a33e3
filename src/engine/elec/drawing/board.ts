// The board as SVG, whatever the view. Airwires and the rings of the rule check depend on the zoom and lie over it.
import { rect, circle, polygon, type Attributes, element } from '../../../base/svg';
import { type Box2, boxesMeet, boxOf } from '../../../base/box2';
import { strokeText } from '../fab/font';
import { refStrokes, refTextPos, silkLines, textStrokes } from '../fab/silk';
import { placeOf } from '../geometry';
import type { ElecHit } from '../hits';
import { footprintOf } from '../library/registry';
import { allPads, boardOutline, padCentre, padNet } from '../placement';
import { clearanceOf } from '../pour-copper';
import { poursOn } from '../pour-order';
import type { Board, BoardPad, BoardPart, PlacedPad, Side } from '../types';
import { BC } from './colours';
import { remembered } from './remembered';
import type { Drawing } from './schematic';
import { dashed, ink, num, pen, polyline, segments, type Piece } from './svg';

/**
 * Lives as long as the module, so strings are kept from one drawing to the next. The key is the
 * trace record itself; a trace replaced by a new object is drawn afresh.
 */
const tracks = remembered<string[]>();

export const pourInk = (layer: Side): Attributes => ink(layer === 'top' ? BC.zoneTop : BC.zoneBottom);

/**
 * `grow` is added on each side, so a pad of 1 by 2 grown by 0.25 is painted 1.5 by 2.5. `pours`
 * uses this to paint the clearance around a pad.
 */
function padSvg(pad: PlacedPad, colour: string, grow = 0, opacity = 1): string {
  const [w, h] = [pad.w + 2 * grow, pad.h + 2 * grow];
  if (pad.shape === 'round') return circle(...padCentre(pad), Math.max(w, h) / 2, ink(colour, opacity));
  // Half of the shorter side makes the ends of an oval full half circles. A rectangle keeps sharp
  // corners, even when grown.
  const corner = pad.shape === 'oval' ? Math.min(w, h) / 2 : 0;
  const place = `translate(${num(pad.cx)} ${num(pad.cy)}) rotate(${num(pad.rot)})`;
  return rect([-w / 2, -h / 2, w, h, corner], { transform: place, ...ink(colour, opacity) });
}

/** The active layer lies over the other. */
export function boardSvg(brd: Board, sel: ElecHit | null, active: Side, pads = allPads(brd)): Drawing {
  const { layers } = brd;
  const outline = boardOutline(brd);
  // Later shapes cover earlier ones in SVG, so the active side comes last. A hidden side drops out
  // here, and with it its pours, traces and one-sided pads.
  const sides = (active === 'top' ? (['bottom', 'top'] as const) : (['top', 'bottom'] as const)).filter(
    side => layers[side],
  );
  // Hides the pads from view only. `pours` still gets the full list, so the clearances around pads
  // stay in the pour when the pad layer is off.
  const shownPads = layers.pads ? pads : [];
  const isSelected = (kind: ElecHit['kind'], id: string) => sel?.kind === kind && sel.id === id;
  const litNet = sel?.pad ? padNet(brd, sel.pad) : brd.traces.find(({ id }) => isSelected('trace', id))?.net;

  const copper = (side: Side): string[] => [
    ...brd.traces
      .filter(trace => trace.layer === side)
      .flatMap(trace => {
        const { id, net, a, b, w } = trace;
        const chosen = isSelected('trace', id);
        // Without the test of `net`, selecting a trace that has no net would light up all other
        // copper without one, as null equals null.
        const isLit = !!net && net === litNet && !chosen;
        const look = [chosen ? BC.sel : BC[side], w, side === active ? 0.95 : 0.6] as const;
        // The coordinates go in as numbers because a drag can change `a` and `b` in place, which a
        // comparison of the arrays would miss. Whether the trace is chosen shows in the colour
        // within `look`, so it needs no input of its own.
        return tracks(trace, [...a, ...b, ...look, isLit], () => {
          const line = polyline([a, b], pen(...look));
          // The highlight is a thinner line on top, so the layer colour stays visible at the
          // edges: a trace 0.3 wide gets one of 0.12.
          return isLit ? [line, polyline([a, b], pen(BC.sel, 0.4 * w, 0.35))] : [line];
        });
      }),
    ...shownPads
      .filter(pad => pad.layer === side)
      .map(pad => padSvg(pad, BC[side], 0, side === active ? 1 : 0.6)),
  ];

  // The order is the stacking. Pours of both sides lie beneath all traces, and drills come after
  // the copper they go through, or a trace would run across the opening.
  const shapes: Piece[] = [
    polygon(outline, ink(BC.board)),
    ...sides.flatMap(side => (layers.zones ? pours(brd, side, pads) : [])),
    ...sides.flatMap(copper),
    ...shownPads
      .filter(pad => pad.layer === 'both')
      .flatMap(pad => [padSvg(pad, BC.pad), circle(...pad.hole, pad.drill! / 2, ink(BC.drill))]),
    ...(layers.vias ? brd.vias : []).flatMap(via => [
      circle(...placeOf(via), via.d / 2, ink(isSelected('via', via.id) ? BC.sel : BC.via)),
      circle(...placeOf(via), via.drill / 2, ink(BC.drill)),
    ]),
    ...brd.holes.map(hole =>
      circle(...placeOf(hole), hole.d / 2, {
        ...pen(isSelected('hole', hole.id) ? BC.sel : '#777', 0.1),
        ...ink('#000'),
      }),
    ),
    ...brd.parts
      .filter(part => layers[part.side === 'top' ? 'tplace' : 'bplace'])
      .map(part => legend(part, brd, silkInk(part.side, isSelected('part', part.ref)))),
    ...brd.texts.map(text =>
      segments(textStrokes(text), pen(silkInk(text.layer, isSelected('text', text.id)), 0.12 * text.size)),
    ),
    ...brd.zones.filter(({ id }) => isSelected('zone', id)).map(({ pts }) => polygon(pts, pen(BC.sel, 0.12))),
  ];
  if (layers.dimension) shapes.push(polygon(outline, pen(BC.outline, 0.2)));
  return { shapes, texts: [] };
}

/** Clearances are painted in the colour of the board, inside the pour that keeps them and nowhere else. */
function pours(brd: Board, side: Side, pads: BoardPad[]): Piece[] {
  const zones = poursOn(brd.zones, side);
  return zones.flatMap((zone, i): Piece[] => {
    // Foreign copper whose box does not meet the outline's box, widened by this gap, is too far
    // away to cut into the pour and is skipped.
    const gap = clearanceOf(zone, brd);
    const reach = boxOf(zone.pts, gap);
    // Items of the pour's own net get no clearance, so the pour runs right up to them. A pad
    // without a net is foreign to a pour that has one.
    const isForeign = (item: { net: string | null }, box: Box2) =>
      item.net !== zone.net && boxesMeet(box, reach);
    // A stroke grows on both sides, hence twice the gap: a trace of 0.3 with a gap of 0.25 is
    // painted 0.8 wide. Holes have no net and are cleared in every pour. Pours later in the list
    // are cut out of this one with their own clearance, then painted themselves in a later round.
    const clearances = [
      ...pads
        .filter(
          pad =>
            (pad.layer === side || pad.layer === 'both') &&
            isForeign(pad, boxOf([padCentre(pad)], pad.w + pad.h)),
        )
        .map(pad => padSvg(pad, BC.board, gap)),
      ...brd.traces
        .filter(trace => trace.layer === side && isForeign(trace, boxOf([trace.a, trace.b], trace.w)))
        .map(({ a, b, w }) => polyline([a, b], pen(BC.board, w + 2 * gap))),
      ...[...brd.vias.filter(via => via.net !== zone.net), ...brd.holes].map(round =>
        circle(...placeOf(round), round.d / 2 + gap, ink(BC.board)),
      ),
      ...zones
        .slice(i + 1)
        .filter(later => later.net !== zone.net)
        .map(later =>
          polygon(later.pts, { ...pen(BC.board, 2 * clearanceOf(later, brd)), ...ink(BC.board) }),
        ),
    ];
    // Half of the dashed edge lies outside and is clipped away.
    const copper = polygon(zone.pts, { ...pen(BC[side], 0.24), ...pourInk(side), ...dashed(0.6, 0.4) });
    // Side and index together keep the ids apart within one drawing, as each side is painted at
    // most once.
    const clip = `elecPour-${side}-${i}`;
    return [
      element('clipPath', { id: clip }, polygon(zone.pts, { 'clip-rule': 'evenodd' })),
      { look: { 'clip-path': `url(#${clip})` }, pieces: [copper, ...clearances] },
    ];
  });
}

const silkInk = (side: Side, selected: boolean) => (selected ? BC.sel : side === 'top' ? BC.silk : BC.bsilk);

const legends = remembered<string>();

function legend(part: BoardPart, { layers }: Board, colour: string): string {
  // All fields of the part count, so a move, a turn or a new value redraws it. The footprint is
  // looked up separately because the part holds just its name, and the object behind that name may
  // be exchanged.
  const inputs = [...Object.values(part), footprintOf(part), layers.tnames, layers.tvalues, colour];
  return legends(part, inputs, () => legendSvg(part, layers, colour));
}

function legendSvg(part: BoardPart, layers: Board['layers'], colour: string): string {
  const { lines, circles } = silkLines(part);
  const [x, y] = refTextPos(part);
  const below = part.side === 'bottom';
  const strokes = [
    segments(lines, pen(colour, 0.15)),
    ...circles.map(([cx, cy, r]) => circle(cx, cy, r, pen(colour, 0.15))),
  ];
  if (layers.tnames) strokes.push(segments(refStrokes(part), pen(colour, 0.14)));
  // The value hangs from the place of the reference even when names are hidden. With that place at
  // y 10 it is set at 6.2 on the top and 9.4 on the bottom.
  if (layers.tvalues)
    strokes.push(
      segments(strokeText(part.value, x, y - (below ? 0.6 : 3.8), 0.8, 0, 'middle'), pen(colour, 0.12, 0.7)),
    );
  return `<g>${strokes.join('')}</g>`;
}
