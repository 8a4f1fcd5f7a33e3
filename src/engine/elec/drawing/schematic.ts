// The schematic as SVG, whatever the view.
import { circle, polygon } from '../../../base/svg';
import type { Vec2 } from '../../../base/vec';
import { type ElecHit, flagLength, flagSide } from '../hits';
import { deviceById } from '../library/registry';
import { extractNets } from '../nets';
import type { NetLabel, Schematic } from '../types';
import { SC } from './colours';
import { remembered } from './remembered';
import { ink, pen, polyline, txt, type Piece } from './svg';
import { symbolSvg } from './symbol';

/**
 * Words are held apart from graphics so that a view can place them separately. `boardSvg` leaves
 * `texts` empty, since its lettering is made of strokes.
 */
export interface Drawing {
  shapes: Piece[];
  texts: Piece[];
}

const WIRE = 0.19812;

const lines = remembered<string>();
/**
 * Parts and labels can share this store, as the key is the record object.
 */
const withTexts = remembered<{ g: string; t: string }>();

export function schematicSvg(sch: Schematic, sel: ElecHit | null): Drawing {
  const { nets, junctions } = extractNets(sch);
  // A selected wire lights its whole net. With another selection, or none, the set is empty and
  // wires keep their plain colour.
  const lit = new Set(sel?.kind === 'wire' ? nets.find(net => net.wires.includes(sel.id))?.wires : []);
  const inkOf = (item: { id: string }, plain: string) => (item.id === sel?.id ? SC.sel : plain);

  const wires = sch.wires.map(wire => {
    const { id, a, b } = wire;
    const colour = inkOf(wire, lit.has(id) ? SC.net : SC.wire);
    // The width is not among the inputs: it follows from the same test as the colour, so `SC.sel`
    // must differ from the other wire colours.
    return lines(wire, [...a, ...b, colour], () =>
      polyline([a, b], pen(colour, id === sel?.id ? 0.35 : WIRE)),
    );
  });
  const symbols = sch.parts.map(part => {
    const colour = inkOf(part, SC.sym);
    // The device is an input too, so a part drawn empty while its device was unknown is drawn
    // again once the device can be found.
    return withTexts(part, [...Object.values(part), deviceById(part.dev), colour], () =>
      symbolSvg(part, colour),
    );
  });
  const labels = sch.labels.map(label => {
    const colour = inkOf(label, SC.label);
    return withTexts(label, [...Object.values(label), colour], () => labelSvg(label, colour));
  });
  // Leaves out parts of unknown devices, whose graphics and texts are both empty.
  const drawn = [...symbols, ...labels].filter(({ g }) => g);
  const dots = { look: ink(SC.junction), pieces: junctions.map(p => circle(...p, 0.55, {})) };
  return {
    shapes: [...wires, dots, ...drawn.map(({ g }) => g)],
    texts: [
      ...drawn.map(({ t }) => t),
      ...sch.texts.map(note => txt(note.x, note.y, note.text, note.size, inkOf(note, SC.text))),
    ],
  };
}

function labelSvg(label: NetLabel, colour: string) {
  const side = flagSide(label);
  // `side` mirrors the flag along x without turning its text.
  const at = (along: number, up: number): Vec2 => [label.x + side * along, label.y + up];
  // The tip sits on the label's point and the body starts 1 further on. With a flag length of 6
  // and side -1 it reaches from x - 1 to x - 7, and the text is anchored at its end so that it
  // grows away from the tip.
  const end = 1 + flagLength(label);
  return {
    g: polygon([at(0, 0), at(1, 1.1), at(end, 1.1), at(end, -1.1), at(1, -1.1)], {
      ...pen(colour, 0.15),
      ...ink(SC.bg),
    }),
    t: txt(...at(1.6, -0.6), label.net, 1.7, colour, side < 0 ? 'end' : 'start'),
  };
}
