// The schematic as SVG, whatever the view.
import type { Vec2 } from '../../../base/vec';
import { type ElecHit, flagLength, flagSide } from '../hits';
import { extractNets } from '../nets';
import type { NetLabel, Schematic } from '../types';
import { SC } from './colours';
import { disc, ink, type Piece, pen, polygon, polyline, txt } from './svg';
import { symbolSvg } from './symbol';

export interface Drawing {
  shapes: Piece[];
  texts: Piece[];
}

const WIRE = 0.19812;

export function schematicSvg(sch: Schematic, sel: ElecHit | null): Drawing {
  const { nets, junctions } = extractNets(sch);
  const lit = new Set(sel?.kind === 'wire' ? nets.find(net => net.wires.includes(sel.id))?.wires : []);
  const inkOf = (item: { id: string }, plain: string) => (item.id === sel?.id ? SC.sel : plain);

  const wires = sch.wires.map(({ id, a, b }) =>
    polyline([a, b], id === sel?.id ? pen(SC.sel, 0.35) : pen(lit.has(id) ? SC.net : SC.wire, WIRE)),
  );
  const symbols = sch.parts.map(part => symbolSvg(part, inkOf(part, SC.sym))).filter(({ g }) => g);
  return {
    shapes: [
      ...wires,
      { attributes: ink(SC.junction), pieces: junctions.map(p => disc(p, 0.55, '')) },
      ...symbols.map(({ g }) => g),
      ...sch.labels.map(label =>
        polygon(flagOf(label), `${ink(SC.bg)} ${pen(inkOf(label, SC.label), 0.15)}`),
      ),
    ],
    texts: [
      ...symbols.map(({ t }) => `<g>${t}</g>`),
      ...sch.labels.map(label => {
        const side = flagSide(label);
        return txt(
          label.x + 1.6 * side,
          label.y - 0.6,
          label.net,
          1.7,
          inkOf(label, SC.label),
          side < 0 ? 'end' : 'start',
        );
      }),
      ...sch.texts.map(note => txt(note.x, note.y, note.text, note.size, inkOf(note, SC.text))),
    ],
  };
}

function flagOf(label: NetLabel): Vec2[] {
  const at = (along: number, up: number): Vec2 => [label.x + flagSide(label) * along, label.y + up];
  const end = 1 + flagLength(label);
  return [at(0, 0), at(1, 1.1), at(end, 1.1), at(end, -1.1), at(1, -1.1)];
}
