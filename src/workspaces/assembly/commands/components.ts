// Making components: empty ones, from bodies, and from another design; and joining two where they stand.
import { freeName, nameOrNext } from '../../../base/names';
import { html } from 'lit-html';
import { addCommands } from '../../../app/commands/table';
import { displayBodies } from '../../../app/display/bodies';
import { pickDesign } from '../../../app/document/commands';
import { bodyName } from '../../../app/document/names';
import { rebuild } from '../../../app/document/rebuild';
import { orSay } from '../../../app/document/say';
import { stillOpen } from '../../../app/document/still-open';
import { insertFeature } from '../../../app/document/timeline';
import { snapshot } from '../../../app/document/undo';
import { designIn } from '../../../app/insert/models';
import { bringLooks } from '../../../app/looks/inherited';
import { selectedBodies } from '../../../app/selection/bodies';
import { updateSelInfo } from '../../../app/shell/info';
import { A } from '../../../app/state';
import { designName, fileName } from '../../../base/file-names';
import { isIdentity, m4I } from '../../../base/vec';
import { counted } from '../../../base/words';
import type { FeatureRecord } from '../../../engine/kernel/types';
import { choice, field, form, textBox, tick, ticked, typed } from '../../../ui/form';
import { toast } from '../../../ui/messages';
import { poseShown } from '../motion/drives';
import { compsOf } from './picks';

/** As one step to undo. */
function insert(...records: FeatureRecord[]): void {
  snapshot();
  for (const record of records) insertFeature(record);
  A.selection = [];
  rebuild();
  updateSelInfo();
}

function newComponent(): void {
  const { list } = A.result.comps;
  const offered = freeName('Component', list);
  const bodies = selectedBodies();
  const rows = [
    field('Name', textBox('compName', offered)),
    field(
      'Parent',
      choice('compParent', [['', A.docName], ...list.map((c): [string, string] => [c.id, c.name])]),
    ),
    field('From Bodies', html`<span>${bodies.length} selected bodies move into it</span>`),
    field('Activate', tick('compActivate', true)),
  ];
  form('NEW COMPONENT', rows, () => {
    const name = typed('compName').trim() || offered;
    const activate = ticked('compActivate');
    insert({
      id: A.nid('cp'),
      type: 'component',
      name,
      parent: typed('compParent') || null,
      activate,
      bodies,
    });
    if (activate) toast(`${name} created and activated — new bodies go into it`);
  });
}

function componentsFromBodies(): void {
  const keys = selectedBodies();
  const bodies = A.result.bodies.filter(body => (keys.length ? keys.includes(body.key) : !body.comp));
  if (!bodies.length) return void toast('Every body is already in a component', 'err');
  const made = bodies.map(body => ({
    id: A.nid('cp'),
    type: 'component' as const,
    name: bodyName(body) || 'Component',
    activate: false,
    bodies: [body.key],
  }));
  insert(...made, { id: A.nid('ac'), type: 'activate', name: 'Activate', comp: null });
  toast(`Made ${counted(bodies.length, 'component')} from bodies`);
}

function asBuiltJoint(): void {
  const [comp1, comp2, third] = compsOf(selectedBodies());
  if (!comp2 || third) return void toast('Select a body in each of two components, then As-Built Joint');
  const { places } = poseShown();
  const isDriven = [comp1, comp2].some(comp => !isIdentity(places.get(comp) ?? m4I()));
  insert({
    id: A.nid('jt'),
    type: 'joint',
    name: 'As-Built Joint',
    kind: 'rigid',
    comp1,
    comp2,
    asBuilt: true,
    carries: 'groups',
    origin1: [0, 0, 0],
    origin2: [0, 0, 0],
    align: false,
  });
  toast('As-built joint added (the components stay where they are)');
  if (isDriven) toast('It joins the parts as they rest, not as they were driven');
}

export async function insertComponentFile(): Promise<void> {
  const isOpen = stillOpen();
  const file = await pickDesign('.kelderon');
  if (!file || !isOpen(`${fileName(file.path)} was left out`)) return;
  const name = nameOrNext(designName(file.path), A.result.comps.list);
  const source = globalThis.kelderonHost ? file.path : null;
  const design = designIn(file.text, file.path);
  const { features, smRules, smActive } = design;
  const id = A.nid('ic');
  bringLooks(id, design);
  insert({
    id,
    type: 'insertcomp',
    name,
    ...{ features, smRules, smActive },
    source,
    at: [0, 0, 0],
    parent: A.result.comps.active,
  });
  toast(`${name} inserted as a component — use Move or Joint to position it`);
}

function switchColours(): void {
  A.compColors = !A.compColors;
  displayBodies();
  toast(`Component colors ${A.compColors ? 'on' : 'off'}`);
}

addCommands({
  component: { run: newComponent },
  compfrombodies: { run: componentsFromBodies },
  asbuilt: { run: asBuiltJoint },
  insertcomp: { run: () => void orSay(insertComponentFile()) },
  compcolors: { run: switchColours, pressed: () => A.compColors },
});
