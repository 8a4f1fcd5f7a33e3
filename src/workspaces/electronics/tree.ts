// The model browser beside schematic and board: parts, nets, and how far the routing is.
import { folder, type Row } from '../../app/browser/row';
import { A } from '../../app/state';
import { deviceById, packageOf } from '../../engine/elec/library/registry';
import { extractNets, type Net, pinKey } from '../../engine/elec/nets';
import { ratsnest } from '../../engine/elec/ratsnest';
import type { Board, SchematicPart } from '../../engine/elec/types';
import { toast } from '../../ui/messages';
import { ui } from './edits';
import { type ElecTab, elecTab } from './state';
import { elecSwitchTab } from './tab';

export const OPEN_ROWS = ['elec', 'elec:sch', 'elec:parts', 'elec:nets', 'elec:brd'];

const tabRow = (tab: ElecTab, label: string, icon: string): Row => ({
  label,
  icon,
  selected: elecTab() === tab,
  click: () => elecSwitchTab(tab),
});

export function elecRows(): Row[] {
  const { sch, brd } = A.elec;
  const parts = sch.parts.filter(part => !deviceById(part.dev)?.supply);
  const { nets } = extractNets(sch);
  const copper = `Traces ${brd.traces.length} · Vias ${brd.vias.length} · Polygons ${brd.zones.length}`;
  const rows = (): Row[] => [
    {
      ...tabRow('SCHEMATIC', 'Schematic', 'el_sch'),
      key: 'elec:sch',
      rows: () => [
        folder('elec:parts', `Parts (${parts.length})`, () =>
          parts.filter(part => deviceById(part.dev)).map(partRow),
        ),
        folder('elec:nets', `Nets (${nets.length})`, () => nets.map(netRow)),
      ],
    },
    {
      ...tabRow('2D PCB', `Board ${brd.w} × ${brd.h} mm`, 'el_board'),
      ...routingState(brd),
      key: 'elec:brd',
      rows: () => [{ label: copper, icon: 'el_route' }],
    },
    tabRow('3D PCB', '3D PCB', 'el_push3d'),
  ];
  return [{ key: 'elec', label: A.docName, icon: 'el_board', root: true, rows }];
}

const partRow = (part: SchematicPart): Row => ({
  label: `${part.ref}  ${part.value}`,
  icon: 'el_place',
  note: packageOf(part) ?? undefined,
  selected: ui.sel?.id === part.id || ui.sel?.id === part.ref,
  click: () => ui.select({ kind: 'part', id: ui.mode === 'sch' ? part.id : part.ref }),
  edit: () => ui.hooks.partProps(part),
});

const netRow = ({ name, pins, wires }: Net): Row => ({
  label: name,
  icon: 'el_net',
  note: `${pins.length} pins`,
  click() {
    const trace = ui.brd.traces.find(trace => trace.net === name);
    if (ui.mode === 'sch' && wires.length) ui.select({ kind: 'wire', id: wires[0] });
    else if (ui.mode === 'brd' && trace) ui.select({ kind: 'trace', id: trace.id });
    toast(`${name}: ${pins.map(pinKey).join(', ') || 'no pins'}`);
  },
});

function routingState(brd: Board): Pick<Row, 'note' | 'tone'> {
  if (!brd.parts.length || !brd.nets?.some(net => net.pins.length > 1))
    return { note: 'nothing to route yet' };
  const { unrouted } = ratsnest(brd);
  return unrouted ? { note: `${unrouted} unrouted`, tone: 'warn' } : { note: 'all routed', tone: 'ok' };
}
