// Circuit boards as plain bodies: from the outline in a sketch, or after a flat face.
import { freeBoardName } from '../../../document/names';
import type { FeatureRecord } from '../../../../engine/kernel/types';
import { toast } from '../../../../ui/messages';
import { BOARD_LOOK } from '../../../looks/board';
import type { SelectionItem } from '../../../selection/types';
import { A } from '../../../state';
import { openCommand } from '../../dialog/open';
import { neededAreas, neededFace } from '../../kit/needed';
import { picksFor } from '../../kit/picks';
import { check, choice, info, length, pickMany, pickOne } from '../../kit/rows';
import { areasOf, hideSketch, showSketch } from '../../kit/sketch-based';
import { facePicks } from '../../kit/stored';
import { addCommands, command, made } from '../../table';

const LAYERS = choice(
  'layers',
  'Copper Layers',
  [1, '1 layer'],
  [2, '2 layers'],
  [4, '4 layers'],
  [6, '6 layers'],
);
const THICKNESS = { ...length('thickness', 'Board Thickness', 0.1), otherwise: 1.6 };

const stackOf = (v: { thickness?: number; layers?: number } | null) => ({
  thickness: Number(v?.thickness) || 1.6,
  layers: Number(v?.layers) || 2,
});
type Stack = ReturnType<typeof stackOf>;

/** A board keeps the name and the look that it has: the user may have chosen them. */
function dress({ id }: FeatureRecord, ...counted: string[]): void {
  A.names[id] ??= freeBoardName(id, ...counted);
  A.looks[id] ??= { ...BOARD_LOOK };
}

interface Derived extends Stack {
  face: SelectionItem[];
  clearance: number;
  offset: number;
  holes: boolean;
  flip: boolean;
}

addCommands({
  pcbunlinked: command<Stack & { sketch: string | null; profiles: number[]; copper: number }, 'pcb'>({
    name: 'Create Unlinked PCB',
    title: 'Create PCB',
    tip: 'Makes a circuit board from its outline in a sketch.',
    icon: 'pcb3d',
    feature: 'pcb',
    defaults: record => ({
      ...areasOf(record),
      ...stackOf(record),
      copper: record?.copper || 0.035,
    }),
    fields: () => [
      pickMany('profiles', 'Board Outline', 'profiles', 'the closed sketch shape of the board'),
      THICKNESS,
      LAYERS,
      { ...length('copper', 'Copper Thickness', 0.005), otherwise: 0.035 },
      info(
        'Makes a PCB body (FR-4, green solder mask) from the outline. For a schematic and routing, use the Electronics workspace.',
      ),
    ],
    build(v) {
      if (!v.sketch) throw new Error('Draw the board outline in a sketch first');
      const outline = neededAreas(v, 'Select the board outline');
      return made('pcb', { name: 'PCB', ...outline, ...stackOf(v), copper: Number(v.copper) || 0.035 });
    },
    onOpen: showSketch,
    after(record) {
      dress(record, 'pcb');
      hideSketch(record);
    },
  }),

  pcbderive: command<Derived, 'pcbderive'>({
    name: 'Derive PCB',
    tip: 'Makes a circuit board in the shape of a flat face.',
    icon: 'pcb2d',
    feature: 'pcbderive',
    presel: picksFor('face', 'face'),
    defaults: record => ({
      ...stackOf(record),
      face: facePicks(record?.face?.o),
      clearance: record?.clearance ?? 1,
      offset: record?.offset ?? 0,
      holes: record?.holes !== false,
      flip: !!record?.flip,
    }),
    fields: () => [
      pickOne('face', 'Face', 'faces', 'a flat face, e.g. the floor of an enclosure'),
      { ...length('clearance', 'Edge Clearance', 0.1), otherwise: 0 },
      { ...length('offset', 'Offset from Face', 0.5), otherwise: 0 },
      THICKNESS,
      LAYERS,
      check('holes', 'Keep holes in the face as cut-outs'),
      check('flip', 'Flip side'),
      info(
        'Makes a PCB body the shape of the face, inset by the clearance. It updates when the face changes.',
      ),
    ],
    build: ({ face, clearance, offset, holes, flip, ...stack }) =>
      made('pcbderive', {
        name: 'Derived PCB',
        face: neededFace(face, 'Pick the flat face the board should follow'),
        clearance,
        offset,
        holes,
        flip,
        ...stackOf(stack),
      }),
    after: record => dress(record, 'pcb', 'pcbderive'),
  }),

  pcblinked: {
    name: 'Create Linked PCB',
    icon: 'pcb3d',
    run() {
      openCommand('pcbunlinked');
      toast('Linked PCBs need an Electronics design — making an unlinked PCB body instead');
    },
  },
});
