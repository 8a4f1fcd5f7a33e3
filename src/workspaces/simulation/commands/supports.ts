// The dialogs for constraints and loads, new or edited.
import { closeCommand, openCommand } from '../../../app/commands/dialog/open';
import { check, choice, group, info, length, pickMany, plain } from '../../../app/commands/kit/rows';
import { addCommands, command } from '../../../app/commands/table';
import type { CommandDef, FieldOf } from '../../../app/commands/types';
import { A } from '../../../app/state';
import { isMechanical } from '../../../engine/fem/study/prepare';
import {
  LOAD_NAMES,
  type StudyConstraint,
  type StudyItem,
  type StudyLoad,
  type StudyType,
} from '../../../engine/fem/study/types';
import { toast } from '../../../ui/messages';
import { type FacePick, picksOf, storedFace } from '../faces';
import { drawArrows, drawHeld } from '../glyphs';
import { stage } from '../stage';
import { simStudy } from '../state';
import { frictionlessAxes, NOT_SQUARE, putConstraint, putLoad, undirected, usualLoad } from '../studies';
import { afterScene, showSetup } from '../view';
import { amount, NO_STUDY, optionsFrom } from '../windows';

type Values<Item> = Required<Omit<Item, keyof StudyItem>> & { faces: FacePick[]; id?: string };
type ConstraintValues = Values<Omit<StudyConstraint, 'turns'>>;
type LoadValues = Values<StudyLoad>;

/** What the dialog that is opening starts from. */
let edited: StudyItem | null = null;

export function editItem(id: 'sim_constraint' | 'sim_load', item: StudyItem): void {
  closeCommand(false);
  A.selection = [];
  edited = item;
  openCommand(id);
  edited = null;
}

const startFrom = <V extends object>(fresh: V) => ({
  ...fresh,
  ...(edited && { ...edited, faces: picksOf(edited.faces) }),
});

const PICKS_FACES = {
  presel: { key: 'faces', accept: item => item.kind === 'face' },
  // Results hide the faces that are to be picked.
  onOpen: showSetup,
} satisfies CommandDef;

function refuse(text: string, style: '' | 'err' = ''): false {
  toast(text, style);
  return false;
}
const NO_FACES = 'Select at least one face';
function withoutStudy(): true {
  toast(NO_STUDY);
  return true;
}

const later = (name: string) => `${name} (coming later)`;
const MECHANICAL = { force: 'Force', pressure: 'Pressure' };
const THERMAL = { temp: 'Applied Temperature', heat: 'Applied Heat', convection: 'Convection' };
const LOAD_TYPES: Partial<Record<StudyType, Record<string, string>>> = {
  cooling: { internal: 'Internal Heat (a part that makes heat)' },
  molding: { gate: 'Injection Location (gate)' },
  thermal: { ...THERMAL, radiation: later('Radiation') },
  thermalstress: { ...MECHANICAL, ...THERMAL },
};
const STRUCTURAL = {
  ...MECHANICAL,
  moment: later('Moment'),
  bearing: later('Bearing Load'),
  remote: later('Remote Force'),
};
const TITLES: Partial<Record<StudyType, string>> = {
  thermal: 'Thermal Loads',
  cooling: 'Heat Sources',
  molding: 'Injection Location',
};

const targets = (label = 'Targets', hint = 'faces the load acts on') =>
  pickMany('faces', label, 'faces', hint);

function loadFields({ type }: LoadValues): FieldOf<LoadValues>[] {
  if (type === 'internal')
    return [
      targets('Parts', 'a face of each part that makes this heat'),
      amount('mag', 'Heat made by each part', 'W'),
      amount('tmax', 'Highest allowed temperature', '°C'),
    ];
  if (type === 'gate')
    return [
      targets('Where', 'click the spot on the part where the plastic comes in'),
      info('Leave this out and Kelderon picks the spot that fills the part most evenly.'),
    ];
  if (type === 'convection')
    return [
      targets(),
      amount('h', 'Convection Coefficient', 'W/(m²·°C)'),
      amount('tamb', 'Ambient Temperature', '°C'),
    ];
  if (type === 'heat') return [targets(), amount('mag', 'Heat', 'W')];
  if (type === 'temp' || simStudy()?.type === 'thermal')
    return [targets(), amount('mag', 'Temperature', '°C')];
  return [
    targets(),
    choice('dirMode', 'Direction Type', ['normal', 'Normal'], ['vector', 'Vectors (x, y, z)']),
    ...(['vx', 'vy', 'vz'] as const).map(key => ({
      ...plain(key, key[1].toUpperCase()),
      when: (v: LoadValues) => v.dirMode === 'vector',
    })),
    amount('mag', 'Magnitude', type === 'pressure' ? 'MPa' : 'N'),
    check('flip', 'Flip Direction'),
  ];
}

// Each change in a dialog rebuilds, and so draws the scene anew.
afterScene.push(() => {
  const values = stage.open && (A.cmd?.values as LoadValues | undefined);
  if (values && A.cmdId === 'sim_constraint') drawHeld(values.faces);
  if (values && A.cmdId === 'sim_load' && isMechanical(values)) drawArrows(values);
});

addCommands({
  sim_constraint: command<ConstraintValues>({
    ...PICKS_FACES,
    defaults: () =>
      startFrom({ type: 'fixed', faces: [], ux: true, uy: true, uz: true, dx: 0, dy: 0, dz: 0 }),
    fields: () => [
      choice(
        'type',
        'Type',
        ...optionsFrom({
          fixed: 'Fixed',
          pin: later('Pin'),
          frictionless: 'Frictionless (slides along the face)',
          prescribed: 'Prescribed Displacement',
        }),
      ),
      targets('Targets', 'faces to hold'),
      // A frictionless face chooses its axis itself.
      ...[group('Axis'), check('ux', 'Ux'), check('uy', 'Uy'), check('uz', 'Uz')].map(field => ({
        ...field,
        idle: (v: ConstraintValues) => v.type === 'frictionless',
      })),
      ...(['x', 'y', 'z'] as const).map(axis => ({
        ...length(`d${axis}` as const, `${axis.toUpperCase()} Displacement`),
        when: (v: ConstraintValues) => v.type === 'prescribed',
      })),
    ],
    onOk({ values: { id, ...v } }) {
      const study = simStudy();
      if (!study) return withoutStudy();
      if (v.type === 'pin')
        return refuse('Pin is not in Kelderon yet — use Fixed, Frictionless or Prescribed Displacement');
      if (!v.faces.length) return refuse(NO_FACES);
      const faces = v.faces.map(storedFace);
      const axes = v.type === 'frictionless' ? frictionlessAxes(faces) : {};
      if (!axes) return refuse(NOT_SQUARE, 'err');
      putConstraint(study, { ...v, ...axes, faces }, id);
      return true;
    },
  }),
  sim_load: command<LoadValues>({
    ...PICKS_FACES,
    title: cmd => (cmd.values.id ? 'Loads' : (TITLES[simStudy()?.type ?? 'static'] ?? 'Structural Loads')),
    defaults: () =>
      startFrom<LoadValues>({
        ...{ type: usualLoad(simStudy()?.type), faces: [], mag: simStudy()?.type === 'cooling' ? 2 : 100 },
        ...{ dirMode: 'normal', vx: 0, vy: 0, vz: -1, flip: false, h: 25, tamb: 20, tmax: 85 },
      }),
    fields: ({ values }) => [
      {
        ...choice('type', 'Type', ...optionsFrom(LOAD_TYPES[simStudy()?.type ?? 'static'] ?? STRUCTURAL)),
        onChange: (_, cmd) => cmd.loadFields(),
      },
      ...loadFields(values),
    ],
    onOk({ values: { id, ...v } }) {
      const study = simStudy();
      if (!study) return withoutStudy();
      if (!Object.hasOwn(LOAD_NAMES, v.type))
        return refuse('That load type is coming in a later Kelderon update');
      if (!v.faces.length) return refuse(NO_FACES);
      const why = undirected(v);
      if (why) return refuse(`Give the load a direction: ${why}`, 'err');
      putLoad(study, { ...v, faces: v.faces.map(storedFace) }, id);
      return true;
    },
  }),
});
