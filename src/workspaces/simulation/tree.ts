// The model browser of the workspace: the studies, and what the selected one is made of.
import { folder, type Row } from '../../app/browser/row';
import { bodyName } from '../../app/document/names';
import { item } from '../../app/shell/menu-items';
import { runCommand } from '../../app/shell/run';
import { A } from '../../app/state';
import { grouped } from '../../engine/fem/study/prepare';
import type { SimulationStudy, StudyItem, StudyResults } from '../../engine/fem/study/types';
import { ask } from '../../ui/messages';
import { editItem } from './commands/supports';
import { contactsNow } from './contacts';
import { kindOf } from './kind-table';
import { studyMaterial } from './model';
import { simSolve } from './solve';
import { simStudy } from './state';
import { changeSetup, changeStudies, cloneStudy, deleteStudy, simActivate } from './studies';
import { showResults } from './view';

/**
 * The next line names these keys by position, so a key added or moved here has to be matched
 * there.
 */
export const OPEN_ROWS = ['sim', 'sim:study', 'sim:bodies', 'sim:constraints', 'sim:loads', 'sim:contacts'];
const [ROOT, STUDY, BODIES, CONSTRAINTS, LOADS, CONTACTS] = OPEN_ROWS;

/**
 * The icon goes by the command's id unless another is given, as the mesh row does.
 */
export const opening = (command: string, label: string, icon = command): Row => ({
  label,
  icon,
  edit: () => runCommand(command),
});

/**
 * `at` is the place in the list when the rows were built, so Delete relies on the rows being built
 * anew after each change. Suppress and Delete go through `changeSetup`: both can be undone, and
 * both drop the results.
 */
const itemRows = (study: SimulationStudy, list: StudyItem[], command: 'sim_constraint' | 'sim_load'): Row[] =>
  list.map((one, at) => ({
    label: one.name,
    icon: command,
    dimmed: one.suppressed,
    edit: () => editItem(command, one),
    menu: () => [
      item('Edit', () => editItem(command, one)),
      item(one.suppressed ? 'Unsuppress' : 'Suppress', () =>
        changeSetup(study, () => (one.suppressed = !one.suppressed)),
      ),
      item('Delete', () => changeSetup(study, () => list.splice(at, 1)), 'delete'),
    ],
  }));

/**
 * The first kind of result that is present decides the text, so the order of the tests matters.
 * Modes of 12.34 and 56.78 Hz read "f1=12.3 Hz, f2=56.8 Hz".
 */
function outcome(r: StudyResults | null): string {
  if (!r) return 'not solved';
  if (r.modes) return r.modes.map(({ freq }, i) => `f${i + 1}=${freq.toFixed(1)} Hz`).join(', ');
  // The factor against yielding would call a part sound that buckles or tires.
  if (r.fatigue) return `fatigue safety factor ${r.fatigue.minSF.toFixed(2)}`;
  if (r.buckling) return `load factor ${r.buckling.lambda.toFixed(2)}`;
  // A label brought by the results wins over numbers. With temperatures, 20 and 81.26 read
  // "20.0–81.3 °C"; both bounds are taken to be there whenever `T` is. What remains is described
  // by its safety factor.
  return (
    r.label ?? (r.T ? `${r.minT!.toFixed(1)}–${r.maxT!.toFixed(1)} °C` : `solved (SF ${r.minSF?.toFixed(2)})`)
  );
}

/**
 * A kind of study may put rows of its own in place of the material row. Gravity counts as a load
 * here although it is kept apart from the list, and a generative study gets no contacts.
 */
function contents(study: SimulationStudy): Row[] {
  const { constraints, loads, gravity, results } = study;
  // Left as a function for the folder to call, so building the list of rows does not itself work
  // out the contacts.
  const bonds = () =>
    contactsNow(study).map(({ one, other, apart }) => ({
      label: `${apart ? 'Apart' : 'Bonded'}: ${one} – ${other}`,
      icon: 'sim_contact',
      dimmed: apart,
    }));
  return [
    folder(BODIES, 'Model Components', () =>
      A.result.bodies.map(body => ({
        label: bodyName(body),
        icon: 'body',
      })),
    ),
    ...(kindOf(study)?.rows?.(study) ?? [
      opening('sim_materials', `Study Materials: ${studyMaterial(study).name}`),
    ]),
    folder(CONSTRAINTS, 'Constraints', () => itemRows(study, constraints, 'sim_constraint')),
    folder(LOADS, 'Loads', () => [
      ...itemRows(study, loads, 'sim_load'),
      ...(gravity.on ? [opening('sim_gravity', 'Gravity')] : []),
    ]),
    ...(study.type === 'generative' ? [] : [folder(CONTACTS, 'Contacts', bonds)]),
    opening(
      'sim_settings',
      `Mesh: ${study.meshRes}${results ? ` (${grouped(results.mesh.nel)} elements)` : ''}`,
      'mesh',
    ),
    {
      label: `Results: ${outcome(results)}`,
      icon: 'sim_results',
      // One row serves both states: it opens the results if there are some, and otherwise starts
      // solving.
      edit: () => (results ? showResults() : simSolve(study)),
    },
  ];
}

/**
 * Cancelling or entering blanks changes nothing and leaves no undo step. The name is no part of
 * what is solved, so this uses `changeStudies` and the results stay.
 */
async function rename(study: SimulationStudy): Promise<void> {
  const name = (await ask('Study name', study.name))?.trim();
  if (name) changeStudies(() => (study.name = name));
}

/**
 * Just the active study gets a key and child rows, so the others show as single lines. For them
 * the spread adds nothing, as its condition is false.
 */
const studyRow = (study: SimulationStudy): Row => ({
  label: study.name,
  icon: 'sim_newstudy',
  done: study.results ? 'Solved' : undefined,
  click: () => simActivate(study),
  menu: () => [
    item('Activate', () => simActivate(study)),
    item('Solve', () => {
      // Made active before solving, because the view shows the results of the active study and not
      // of the one last solved.
      simActivate(study);
      return simSolve(study);
    }),
    item('Rename', () => rename(study)),
    item('Clone Study', () => cloneStudy(study)),
    item('Delete', () => deleteStudy(study), 'delete'),
  ],
  ...(study === simStudy() && { key: STUDY, selected: true, rows: () => contents(study) }),
});

/**
 * The document is the single root, and the studies hang below it in the order of their list.
 */
export const studyRows = (): Row[] => [
  { key: ROOT, label: A.docName, icon: 'simulation', root: true, rows: () => A.sim.studies.map(studyRow) },
];
