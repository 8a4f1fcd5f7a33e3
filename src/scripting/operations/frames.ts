// Frames of standard bars, routed wires and pipes, circuit boards.
import { freeBoardName } from '../../app/document/names';
import { BOARD_LOOK } from '../../app/looks/board';
import { profArg } from '../design-names';
import { type Given, operations } from '../table';

const text = (value: unknown) => (value === undefined ? undefined : String(value));
const list = (value: any): any[] => (value === undefined || value === null ? [] : [value].flat());

/** What a route carries, by its kind. */
const CARRIED: Record<string, (p: Given) => Record<string, any>> = {
  wire: p => ({ size: text(p.size || '14'), wireNo: p.wire }),
  conduit: p => ({
    ctype: p.conduit,
    size: p.size || '3/4"',
    awg: text(p.awg),
    wires: list(p.wires).map(wire => ({ wire: text(wire), awg: text(p.awg) })),
  }),
  cable: p => ({ od: p.od, label: p.name, wires: list(p.wires).map(wire => ({ wire: text(wire) })) }),
};

operations('Frames, routes and boards', {
  'structural_member(sketches? / profile="sqtube", size?, corner="miter", rotate=0, flip=false, offset_x=0, offset_y=0, segments?)':
    {
      doc: 'Standard bars along the lines of sketches or between pairs of points, such as "sqtube" of size "40 x 40 x 3".',
      feature: 'weldment',
      name: 'Structural Member',
      hides: ['sketches'],
      keep: 'profile size corner rotate flip offsetX offsetY',
      record: p => ({ members: list(p.sketches).map(s => ({ s })), segs: p.segments }),
    },
  'route(path / kind="wire", size?, conduit="emt", awg="14", wire?, wires?, od=10, name?, bend=0, entity=null)':
    {
      doc: 'A "wire", "conduit" or "cable" along a list of points or the curve of a sketch.',
      feature: 'route',
      hides: ['path'],
      keep: 'kind bend',
      record: p => ({
        ...(Array.isArray(p.path) ? { pts: p.path } : { path: p.path, pathEntity: p.entity }),
        ...(Object.hasOwn(CARRIED, p.kind) && CARRIED[p.kind](p)),
      }),
    },
  'pcb(sketch, thickness=1.6 / layers=2, copper=0.035, name?)': {
    doc: 'A circuit board from the areas of a sketch.',
    feature: 'pcb',
    name: 'PCB',
    fresh: true,
    keep: 'sketch thickness layers copper',
    record: p => profArg(p.profiles),
    made(id, p, { A }) {
      A.names[id] = p.name || freeBoardName(id, 'pcb');
      A.looks[id] = { ...BOARD_LOOK };
    },
  },
  'derive_pcb(face / clearance:=1, offset=0, thickness=1.6, layers=2, holes=true, flip=false)': {
    doc: 'A circuit board that fits the outline of a flat face.',
    feature: 'pcbderive',
    name: 'Derived PCB',
    fresh: true,
    keep: 'clearance offset thickness layers holes flip',
    record: p => ({ face: { o: p.face } }),
  },
});
