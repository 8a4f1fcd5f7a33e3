/*
 * Registers the solids that need no sketch, each as a call signature with a row that says how its
 * arguments become a feature record. The record functions rename or compute values, and leave out
 * the arguments that the row lists under keep. Every solid here gets its position through the same
 * small helper, as an x, y, z list.
 */
import { type Given, operations } from '../table';

const at = ({ x, y, z }: Given) => [x, y, z];

operations('Solids without a sketch', {
  'box(width, depth, height / x=0, y=0, z=0, op="new")': {
    doc: 'A block, centred on x and y and standing on z.',
    feature: 'box',
    keep: 'op',
    record: p => ({ size: [p.width, p.depth, p.height], at: at(p) }),
  },
  'cylinder(radius, height / x=0, y=0, z=0, direction?, op="new")': {
    doc: 'A cylinder on the centre of its base, upright unless a direction is given.',
    feature: 'cylinder',
    keep: 'radius height op',
    record: p => ({ at: at(p), dir: p.direction }),
  },
  'sphere(radius / x=0, y=0, z=0, op="new")': {
    doc: 'A ball around its centre.',
    feature: 'sphere',
    keep: 'radius op',
    record: p => ({ at: at(p) }),
  },
  'torus(outer_diameter, tube_diameter / x=0, y=0, z=0, plane="XY", op="new")': {
    doc: 'A ring around its centre, which lies as a plane does.',
    feature: 'torus',
    keep: 'op',
    // The record holds radii where the script gives diameters: outer 40 and tube 10 become R = 15,
    // to the middle of the tube, and r = 5.
    record: (p, kit) => ({
      at: at(p),
      dir: p.direction ?? kit.planeArg(p.plane).n,
      R: (p.outerDiameter - p.tubeDiameter) / 2,
      r: p.tubeDiameter / 2,
    }),
  },
  'coil(diameter, height / pitch?, revolutions?, section_size=2, section="circle", x=0, y=0, z=0, plane="XY", lefthand=false, op="new")':
    {
      doc: 'A spring of "circle", "square" or "triangle" wire; give its pitch or its revolutions.',
      feature: 'coil',
      idle: 'plane',
      keep: 'height lefthand op',
      // A given pitch wins over revolutions. Without one, the height is shared out among the
      // turns: height 30 with 5 revolutions gives a pitch of 6.
      record(p, kit) {
        // Only an explicit 0 is worth a warning; revolutions left out falls back to six silently.
        if (!p.pitch && p.revolutions === 0)
          kit.print('Warning: coil: revolutions is 0, so 6 is used instead');
        return {
          at: at(p),
          radius: p.diameter / 2,
          // Six turns where nothing is said.
          pitch: p.pitch || p.height / (p.revolutions || 6),
          section: p.sectionSize,
          sectionType: p.section,
        };
      },
    },
});
