// What lies over the drawing and changes with the pointer or the zoom: marks, previews, the status line.
import { rect, circle, polygon } from '../../../base/svg';
import type { Vec2 } from '../../../base/vec';
import { nextRef } from '../../../engine/elec/document';
import { pourInk } from '../../../engine/elec/drawing/board';
import { BC, SC } from '../../../engine/elec/drawing/colours';
import { dashed, gridSvg, pen, polyline, segments, sized } from '../../../engine/elec/drawing/svg';
import { symbolSvg } from '../../../engine/elec/drawing/symbol';
import { path45 } from '../../../engine/elec/edit/board';
import { lPath } from '../../../engine/elec/edit/wires';
import { brdPartBox } from '../../../engine/elec/fab/silk';
import { SCHEMATIC_GRID } from '../../../engine/elec/geometry';
import { partBox } from '../../../engine/elec/hits';
import { deviceById } from '../../../engine/elec/library/registry';
import { allPads, padCentre, padNet } from '../../../engine/elec/placement';
import type { Airwire } from '../../../engine/elec/ratsnest';
import { connectionAt } from './board-tools';
import { pinNear } from './schematic-tools';
import type { ElecUI } from './ui';

/**
 * Turns the state of the editor into SVG text and a status line, which the surface puts into its
 * layers. Ground and marks depend on the drawing and the zoom, the overlay on pointer, tool and
 * clicks so far. Sizes are millimetres, and k is pixels per millimetre, so a width divided by k
 * looks the same at each zoom. The previews take the same snapping and bends as the tools, so that
 * they show what a press would lay.
 */
export const groundSvg = ({ mode, brd, view: { area, k } }: ElecUI): string =>
  mode === 'sch'
    ? gridSvg(area, k, SCHEMATIC_GRID, SC.grid, SC.bg)
    : gridSvg(area, k, 4 * brd.grid, BC.grid, BC.bg, 10);

/** Airwires, and a ring for each finding of the last check. */
export function marksSvg({ mode, issues, view: { k } }: ElecUI, airwires: Airwire[]): string {
  // On the schematic the rings thicken with the zoom; on the board their line stays 2 pixels wide.
  if (mode === 'sch') return issues.map(({ at, kind }) => circle(...at, 1.6, pen(SC[kind], 0.35))).join('');
  const lines = airwires.map(({ a, b }) => [a, b]);
  // Airwires are 1.2 pixels wide up to k = 15 and at least 0.08 mm beyond that: k = 10 gives 0.12
  // mm, k = 20 gives 0.08 mm.
  return (
    segments(lines, pen(BC.air, Math.max(0.08, 1.2 / k))) +
    issues.map(({ at, kind }) => circle(...at, 1.2, pen(BC[kind], 2 / k))).join('')
  );
}

/**
 * Until the pointer has a place there is no preview, though the hover mark can still show. The add
 * tool drops that mark, since the ghost of the new part is under the pointer.
 */
export function overlaySvg(ui: ElecUI): string {
  const { cursor, mode, tool } = ui;
  const previews = !cursor ? [] : mode === 'sch' ? schematicPreviews(ui, cursor) : boardPreviews(ui, cursor);
  return [tool === 'add' ? '' : hoverMark(ui), ...previews].join('');
}

/**
 * Parts get a dashed frame, wires and traces a line over their length. Other hits, such as labels
 * and vias, get no mark here.
 */
function hoverMark(ui: ElecUI): string {
  const {
    hover,
    view: { k },
  } = ui;
  const frame = (colour: string) => ({ ...pen(colour, 1.5 / k), ...dashed(4 / k, 3 / k) });
  if (ui.mode === 'sch') {
    const [part, wire] = [ui.schematicPart(hover), ui.sch.wires.find(({ id }) => id === hover?.id)];
    if (part) return rect(sized(partBox(part, 0.6)), frame(SC.hover));
    return wire ? polyline([wire.a, wire.b], pen(SC.hover, 0.3, 0.7)) : '';
  }
  const [part, trace] = [ui.boardPart(hover), ui.brd.traces.find(({ id }) => id === hover?.id)];
  if (part) return rect(sized(brdPartBox(part)), frame(BC.hover));
  return trace ? polyline([trace.a, trace.b], pen(BC.sel, trace.w, 0.5)) : '';
}

function schematicPreviews(ui: ElecUI, p: Vec2): string[] {
  const sp = ui.snapPt(p);
  const device = ui.tool === 'add' && deviceById(ui.addDev ?? '');
  if (device) {
    const { rot, mirror, value } = ui.ghost;
    const ref = nextRef(ui.sch, device.id);
    const part = { dev: device.id, x: sp[0], y: sp[1], rot, mirror, ref, value: value ?? device.value };
    const { g, t } = symbolSvg(part, SC.ghost, 0.75);
    return [g, t];
  }
  if (ui.tool !== 'wire') return [];
  // A pin in reach wins over the snapped point, as it does when the wire is laid.
  const [pin, last] = [pinNear(ui, p), ui.clicks.at(-1)];
  const path = last && [last, ...lPath(ui.sch, last, pin ?? sp, ui.wireBend)];
  return [
    path ? polyline(path, { ...pen(SC.wire, 0.2), ...dashed(0.8, 0.5) }) : '',
    pin ? circle(...pin, 0.9, pen(SC.hover, 0.25)) : '',
  ];
}

function boardPreviews(ui: ElecUI, p: Vec2): string[] {
  const { route, poly, tool, brd, layer } = ui;
  const sp = ui.snapPt(p);
  const thin = 1.5 / ui.view.k;
  if (route) {
    // The route jumps to a connection only if that is on its own net; otherwise it ends at the
    // snapped point.
    const met = connectionAt(ui, p);
    const last = route.pts.at(-1)!;
    const path = [last, ...path45(last, met?.net === route.net ? met.p : sp, route.bend)];
    // The pads still to be reached are ringed along with those already joined. The ring runs 0.25
    // mm outside half the longer side: a pad of 1.6 by 2.4 gets a radius of 1.45.
    return [
      polyline(path, pen(BC[route.layer], route.w, 0.8)),
      ...allPads(brd)
        .filter(pad => pad.net === route.net)
        .map(pad => circle(...padCentre(pad), Math.max(pad.w, pad.h) / 2 + 0.25, pen(BC.sel, thin, 0.6))),
    ];
  }
  // The outline tool collects its corners in the same list as a pour, so it has to be sorted out
  // before the filled preview.
  if (poly && tool === 'outline') return [polyline([...poly, sp], pen(BC.outline, 1.2 * thin))];
  if (poly)
    return [polygon([...poly, sp], pourInk(layer)), polyline([...poly, sp], pen(BC[layer], 1.2 * thin))];
  if (tool === 'measure' && ui.clicks.length) return [polyline([ui.clicks[0], sp], pen(BC.hover, thin))];
  if (tool === 'via' || tool === 'hole')
    return [circle(...sp, tool === 'via' ? brd.rules.viaD / 2 : 1.6, pen(BC.sel, thin))];
  return [];
}

export function statusLine(ui: ElecUI): string {
  const layer = ui.layer.toUpperCase();
  if (!ui.cursor) return ui.mode === 'sch' ? '' : `${layer} layer`;
  const [x, y] = ui.snapPt(ui.cursor);
  const place = `x ${x.toFixed(2)}  y ${y.toFixed(2)} mm`;
  if (ui.mode === 'sch') return place;
  const pad = ui.hover?.pad;
  // Over a pad this reads like "TOP · x 1.27  y 2.54 mm · R1.2 GND"; a pad without a net shows no
  // name after its number.
  return `${layer} · ${place}${pad ? ` · ${pad.ref}.${pad.n} ${padNet(ui.brd, pad) ?? ''}` : ''}`;
}
