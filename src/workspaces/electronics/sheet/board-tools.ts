// What a press on the board does, tool by tool.
import type { Vec2 } from '../../../base/vec';
import { len, sub } from '../../../base/vec2';
import { newId } from '../../../engine/elec/document';
import {
  addVia,
  awaitedNet,
  changesLayer,
  cleanCorners,
  path45,
  ripConnected,
  ripup,
  setOutline,
  tracesAlong,
} from '../../../engine/elec/edit/board';
import { near, roundPoint } from '../../../engine/elec/geometry';
import { brdConnAt, type ElecHit } from '../../../engine/elec/hits';
import type { CopperZone } from '../../../engine/elec/types';
import { pressItem } from './items';
import type { ElecUI, Route } from './ui';

/** `sp` is the snapped point. Tools that ask something answer later. */
export function brdDown(ui: ElecUI, p: Vec2, sp: Vec2, shift = false): void | Promise<void> {
  switch (ui.tool) {
    case 'route':
      return ui.route ? extendRoute(ui, ui.route, p, sp) : startRoute(ui, p);
    case 'via':
      return placeVia(ui, p, sp);
    case 'polygon':
    case 'outline':
      ui.poly = [...(ui.poly ?? []), sp];
      return ui.render('overlay');
    case 'hole':
      return ui.edit(() => ui.brd.holes.push({ id: newId('h'), x: sp[0], y: sp[1], d: 3.2 }));
    case 'text':
      return placeText(ui, sp);
    case 'measure':
      return measure(ui, sp);
    case 'ripup':
      return rip(ui, ui.hitAt(p), shift);
    default:
      return pressItem(ui, ui.hitAt(p), sp);
  }
}

/** Copper may come before its net; a slip of the pen should not go unseen. */
async function askNet(ui: ElecUI, label: string, initial: string): Promise<string | null> {
  const net = (await ui.hooks.ask(label, initial))?.trim() ?? null;
  const remark = net && awaitedNet(ui.brd, net);
  if (remark) ui.hooks.toast(remark);
  return net;
}

export const connectionAt = (ui: ElecUI, p: Vec2) => brdConnAt(ui.brd, p, ui.view.k);

function startRoute(ui: ElecUI, p: Vec2): void {
  const from = connectionAt(ui, p);
  if (!from) return void ui.hooks.toast('Start on a pad, via or trace');
  if (!from.net) return void ui.hooks.toast('That pad has no net — connect it in the schematic first');
  const layer = from.layer ?? ui.layer;
  ui.setRoute({ pts: [from.p], net: from.net, layer, bend: 0, w: ui.brd.rules.traceWidth, before: null });
}

function extendRoute(ui: ElecUI, route: Route, p: Vec2, sp: Vec2): void {
  const { pts, net, layer } = route;
  const met = connectionAt(ui, p);
  if (met?.net && met.net !== net)
    return void ui.hooks.toast(`That belongs to ${met.net} — this trace is ${net}`);
  const own = met?.net === net ? met : null;
  const target = own && !(pts.length === 1 && near(own.p, pts[0])) ? own.p : sp;

  const last = pts.at(-1)!;
  const more = path45(last, target, route.bend);
  const traces = tracesAlong([last, ...more].map(roundPoint), net, layer, route.w).filter(
    ({ a, b }) => !near(a, b),
  );
  if (traces.length) {
    ui.edit(() => ui.brd.traces.push(...traces));
    ui.route = { ...route, pts: [...pts, ...more], before: route };
  }
  if (own && (own.layer ?? layer) === layer) ui.setRoute(null);
}

/** A route goes on through a via, unless its last point leads to the other side already. */
export function switchLayer(ui: ElecUI): void {
  const { route } = ui;
  const layer = (ui.layer = ui.layer === 'top' ? 'bottom' : 'top');
  if (route) {
    const at = roundPoint(route.pts.at(-1)!);
    const needsVia = !changesLayer(ui.brd, at);
    if (needsVia) ui.edit(() => addVia(ui.brd, at, route.net));
    ui.route = { ...route, layer, before: needsVia ? route : route.before };
  }
  ui.setHint(
    route ? `Routing ${route.net} on ${layer.toUpperCase()}` : `Active layer: ${layer.toUpperCase()}`,
  );
  ui.render();
}

async function placeVia(ui: ElecUI, p: Vec2, sp: Vec2): Promise<void> {
  const met = connectionAt(ui, p);
  const at = roundPoint(met && met.kind !== 'pad' ? met.p : sp);
  const net = met?.net ?? (await askNet(ui, 'Via net (empty = none)', ''));
  if (net !== null) ui.edit(() => addVia(ui.brd, at, net || null));
}

async function placeText(ui: ElecUI, [x, y]: Vec2): Promise<void> {
  const text = await ui.hooks.ask('Silkscreen text', '');
  if (text)
    ui.edit(() => ui.brd.texts.push({ id: newId('x'), text, x, y, size: 1.5, layer: ui.layer, rot: 0 }));
}

function measure(ui: ElecUI, sp: Vec2): void {
  const [first] = ui.clicks;
  ui.clicks = first ? [] : [sp];
  if (first) {
    const d = sub(sp, first);
    ui.hooks.toast(`Distance ${len(d).toFixed(3)} mm  (dx ${d[0].toFixed(3)}, dy ${d[1].toFixed(3)})`);
  }
  ui.render('overlay');
}

function rip(ui: ElecUI, hit: ElecHit | null, wholeNet: boolean): void {
  const trace = ui.brd.traces.find(({ id }) => hit?.kind === 'trace' && id === hit.id);
  if (!trace) return void ui.hooks.toast('Click a trace');
  ui.edit(() => (wholeNet ? ripup(ui.brd, trace.net) : ripConnected(ui.brd, trace)));
}

/** Makes the pour or the outline of the corners so far; with fewer than three they stay. */
export async function finishCorners(ui: ElecUI): Promise<void> {
  const pts = cleanCorners(ui.poly ?? []);
  if (pts.length < 3) return;
  ui.poly = null;
  if (ui.tool === 'outline') ui.edit(() => setOutline(ui.brd, pts));
  else {
    while (pts.length > 3 && near(pts[0], pts.at(-1)!)) pts.pop();
    ui.render('overlay');
    const ground = ui.brd.nets?.some(net => net.name === 'GND') ? 'GND' : '';
    const net = await askNet(ui, 'Polygon net (e.g. GND)', ground);
    if (net === null) return;
    ui.edit(() => ui.brd.zones.push({ id: newId('z'), net: net || null, layer: ui.layer, pts }));
  }
  ui.setTool('select');
}

export async function askPourNet(ui: ElecUI, zone: CopperZone): Promise<void> {
  const net = await askNet(ui, 'Polygon net', zone.net ?? '');
  if (net !== null) ui.edit(() => Object.assign(zone, { net: net || null, home: undefined }));
}
