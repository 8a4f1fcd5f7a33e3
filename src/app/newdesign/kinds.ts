// The kinds of new design, and the units that one can start with.
import type { LengthUnit, MassUnit } from '../document/types';

export type KindId =
  'part' | 'assembly' | 'hybrid' | 'drawing' | 'draft' | 'controls' | 'panel' | 'elec' | 'elib';

export interface NewDesignKind {
  group: keyof typeof NEW_GROUPS;
  title: string;
  badge: string;
  about: string;
  points: string[];
}

export interface NewChoice {
  k: KindId;
  units?: LengthUnit | 'custom';
  /** The two units of a custom system. */
  len?: LengthUnit;
  mass?: MassUnit;
  partType?: 'part' | 'sheet';
  dwgType?: 'drawing' | 'template';
}

export const NEW_GROUPS = {
  '3d': '3D design',
  '2d': 'Drawings',
  el: 'Electrical and controls',
  pcb: 'Electronics',
};

export const NEW_KINDS: Record<KindId, NewDesignKind> = {
  part: {
    group: '3d',
    title: 'Part Design',
    badge: 'design',
    about: 'Create sketches and bodies to model a single component to manufacture or use in an assembly.',
    points: [
      'One part, solid or sheet metal',
      '3D printing, machining, drawings',
      'Simulation and toolpaths',
    ],
  },
  assembly: {
    group: '3d',
    title: 'Assembly Design',
    badge: 'design',
    about:
      'Create or insert parts and other assemblies as external components, then define relationships between them to create an assembly.',
    points: ['Parts kept in their own files', 'Joints, motion and fasteners', 'Bill of materials'],
  },
  hybrid: {
    group: '3d',
    title: 'Hybrid Design',
    badge: 'design',
    about:
      'Create and model internal components, insert external components, and define relationships between them.',
    points: [
      'Parts and assembly in one file',
      'The easiest place to start',
      'Everything in Part and Assembly',
    ],
  },
  drawing: {
    group: '2d',
    title: 'Drawing',
    badge: 'drawing',
    about: 'Create views and annotations to document the active design for manufacturing.',
    points: [
      'Views made from your 3D design',
      'Dimensions, notes, parts list',
      'Print or export PDF and DXF',
    ],
  },
  draft: {
    group: '2d',
    title: '2D Drafting',
    badge: 'drawing',
    about:
      'Draw in 2D from scratch on an endless sheet: lines, arcs, hatches, dimensions and blocks, with a command line. Opens and saves DWG and DXF files.',
    points: [
      'Floor plans, layouts, diagrams',
      'Layers, blocks and a command line',
      'Open and save DWG / DXF',
    ],
  },
  controls: {
    group: 'el',
    title: 'PLC & Control Panel',
    badge: 'controls',
    about:
      'Program a PLC and draw its control panel. Write ladder logic, Structured Text, function blocks and sequence charts, then run them in the simulator against operator screens and 3D machines.',
    points: [
      'Ladder, text, blocks and charts',
      'Simulator, screens, 3D machines, challenges',
      'Panel drawings, I/O and reports',
    ],
  },
  panel: {
    group: 'el',
    title: 'Electrical Panel',
    badge: 'panel',
    about:
      'Lay out a panelboard: fill in the circuit schedule, check loads and phase balance, and print the panel directory.',
    points: ['Circuit schedule and loads', 'Phase balance check', 'Printable panel directory'],
  },
  elec: {
    group: 'pcb',
    title: 'Electronics Design',
    badge: 'elec',
    about: 'Create and manage schematics, 2D PCB, and 3D PCB documents.',
    points: ['Schematic to circuit board', '2D and 3D board views', 'Manufacturing files'],
  },
  elib: {
    group: 'pcb',
    title: 'Electronics Library',
    badge: 'elib',
    about: 'Create and manage components for your electronics designs.',
    points: ['Symbols and footprints', 'Reuse parts across boards'],
  },
};

export const UNIT_SYSTEMS: Record<LengthUnit | 'custom', string> = {
  mm: 'millimeter (mm), gram (g)',
  cm: 'centimeter (cm), gram (g)',
  m: 'meter (m), kilogram (kg)',
  in: 'inch (in), ouncemass',
  ft: 'foot (ft), lbmass',
  custom: 'Custom',
};

export const MASSES: [MassUnit, string][] = [
  ['g', 'Gram'],
  ['kg', 'Kilogram'],
  ['oz', 'Ouncemass'],
  ['lb', 'Pound mass'],
];
