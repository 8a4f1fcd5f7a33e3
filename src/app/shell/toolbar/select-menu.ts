// The menu of selection tools, priority and filters.
import { NO_EFFECT } from '../../../ui/idle';
import { idleTick, type MenuEntry, type MenuItem, tickEntry } from '../../../ui/menu';
import type { DisplayedBody } from '../../../viewer/types';
import { A } from '../../state';
import { select } from '../../selection/select';
import { entryFor } from '../run';

const FILTERS: [key: string, label: string][] = [
  ['bodies', 'Bodies'],
  ['edges', 'Body Edges'],
  ['faces', 'Body Faces'],
  ['vertices', 'Body Vertices'],
  ['canvas', 'Canvas'],
  ['components', 'Components'],
  ['construction', 'Construction Geometry'],
  ['coords', 'Coordinate Systems'],
  ['customgfx', 'Custom Graphics'],
  ['decal', 'Decal'],
  ['dimension', 'Dimension'],
  ['features', 'Features'],
  ['jointorigins', 'Joint Origins'],
  ['joints', 'Joints'],
  ['meshbodies', 'Mesh Bodies'],
  ['meshgroups', 'Mesh Face Groups'],
  ['meshfaces', 'Mesh Faces'],
  ['pmi', 'PMI'],
  ['sketchcurves', 'Sketch Curves'],
  ['sketchcons', 'Sketch Geometry Constraint'],
  ['sketchpoints', 'Sketch Points'],
  ['profiles', 'Sketch Profiles'],
  ['sketchsurface', 'Sketch Surface'],
  ['tspline', 'Form Body'],
  ['text', 'Text Selection'],
];
/** What a pick outside a command asks about. */
const ACTING = ['bodies', 'edges', 'faces'];

const on = (key: string) => A.selFilter[key] !== false;
const allOn = () => FILTERS.every(([key]) => on(key));

function setAll(): void {
  const next = !allOn();
  for (const [key] of FILTERS) A.selFilter[key] = next;
}

const filterMenu = (): MenuItem[] => [
  tickEntry(
    'Select Through',
    () => A.selFilter.through === true,
    () => (A.selFilter.through = !A.selFilter.through),
  ),
  tickEntry('Select All', allOn, setAll),
  ...FILTERS.map(([key, label]) => {
    const entry = ACTING.includes(key) ? tickEntry : idleTick;
    const flip = () => (A.selFilter[key] = !on(key));
    return entry(label, () => on(key), flip);
  }),
];

const tool = (id: string, label: string, key: string, check: boolean): MenuEntry =>
  entryFor(id, label, { key, check });

const PRIORITIES = [
  ['body', 'Body', 'body'],
  ['face', 'Face', 'presspull'],
  ['edge', 'Edge', 'fillet'],
  ['component', 'Component', 'component'],
] as const;

const priorityMenu = (): MenuItem[] =>
  PRIORITIES.map(([kind, name, icon]) => ({
    label: `Select ${name} Priority`,
    icon,
    check: (A.priority ?? 'face') === kind,
    run: () => (A.priority = kind),
    ...(kind === 'component' && { na: true, tip: NO_EFFECT }),
  }));

export const selectMenuItems = (): MenuItem[] => [
  entryFor('mselect', 'Select', { icon: 'select' }),
  tool('mselect', 'Window Selection', '1', A.selTool !== 'freeform' && A.selTool !== 'paint'),
  tool('freeform', 'Freeform Selection', '2', A.selTool === 'freeform'),
  tool('paint', 'Paint Selection', '3', A.selTool === 'paint'),
  [
    'Selection Tools',
    [
      'selname',
      'selbound',
      'selsize',
      { label: 'Invert Selection', icon: 'invert', run: invertSelection },
      'seed',
    ],
  ],
  '-',
  idleTick(
    'Component Drag',
    () => A.componentDrag,
    () => (A.componentDrag = !A.componentDrag),
  ),
  ['Selection Priority', priorityMenu()],
  ['Selection Filters', filterMenu()],
];

/** Selects the bodies in view that are not selected; picked faces and edges are dropped. */
function invertSelection(): void {
  const selected = new Set(A.selection.filter(item => item.kind === 'body').map(item => item.body));
  const bodies: DisplayedBody[] = A.viewer?.bodies ?? [];
  select(
    bodies
      .filter(body => body.mesh.visible && !selected.has(body.key))
      .map(({ key }) => ({ kind: 'body', body: key })),
  );
}
