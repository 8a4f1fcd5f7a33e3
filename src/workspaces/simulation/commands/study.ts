// Commands that make, copy, check and solve studies.
import { html } from 'lit-html';
import { choice } from '../../../app/commands/kit/rows';
import { addCommands, command } from '../../../app/commands/table';
import { row, table } from '../../../ui/table';
import { item } from '../../../app/shell/menu-items';
import { showWorkspace } from '../../../app/workspace/switch';
import { grouped } from '../../../engine/fem/study/prepare';
import {
  type MeshSize,
  type SimulationStudy,
  STUDY_TYPES,
  type StudyType,
} from '../../../engine/fem/study/types';
import { liveWindow } from '../../../ui/form';
import { toast } from '../../../ui/messages';
import { contactsNow, simAutoContacts } from '../contacts';
import { simDofView, simPrecheck, studyIssues } from '../precheck';
import { simSolve } from '../solve';
import { stage } from '../stage';
import { simStudy } from '../state';
import { changeSetup, cloneStudy, newStudy } from '../studies';
import { facts, menuUnder, NO_STUDY, optionsFrom, withStudy } from '../windows';
import { MESH_SIZE } from './settings';

const DESCRIPTIONS: Record<StudyType, string> = {
  static:
    'Linear static stress: constraints and loads on faces, von Mises stress, safety factor and displacement on a hexahedral mesh.',
  modal: 'Natural frequencies and mode shapes (subspace iteration on the hexahedral mesh).',
  thermal:
    'Steady-state heat flow: applied temperatures, heat and convection on faces → temperature and heat flux.',
  thermalstress:
    'Heat makes the part expand: first the temperature field is solved from the thermal loads, then the stress where the constraints hold the part back.',
  buckling:
    'The load factor at which slender parts buckle (Euler buckling) under the loads, and the buckled shape.',
  nonlinear:
    'Static stress past the yield point: the material yields and hardens (bilinear steel-like curve), showing plastic strain and the load the part really carries.',
  fatigue:
    'How many load cycles the part survives (stress-life with Goodman mean-stress correction), from the static stresses.',
  event:
    'Drops the part from a height onto a rigid floor and finds the peak stress during the impact (explicit dynamics).',
  shape:
    'Finds the material the part does not need. Fix it and load it like a Static Stress study, give the mass to keep, and Kelderon carves away everything that is not carrying the load. Promote the result to a mesh body and remodel over it.',
  generative: '',
  cooling:
    'How hot the parts of an assembly run: give each heat-making part its watts, pick still air or a fan, and see every part’s temperature against its limit. Each body uses its own material (a board, a chip, an aluminum heat sink).',
  molding:
    'Fills the part with melted plastic from the injection location and shows the fill time, the pressure needed, weld lines, air traps, sink marks, cooling time and clamp force.',
};

function jobStatus({ name, results }: SimulationStudy): void {
  const rows: [string, string][] = [
    ['Study', name],
    ['Status', results ? 'Solved on this computer' : 'Not solved yet'],
  ];
  if (results)
    rows.push(
      ['Solve time', `${(results.ms / 1000).toFixed(1)} s`],
      ['Elements', grouped(results.mesh.nel)],
      ['Nodes', grouped(results.mesh.nnode)],
    );
  if (results?.minSF !== undefined && !results.T) rows.push(['Min safety factor', results.minSF.toFixed(2)]);
  liveWindow('JOB STATUS', 'simwindow', facts(rows));
}

const manageContacts = (study: SimulationStudy): void =>
  liveWindow(
    'MANAGE CONTACTS',
    'simwindow',
    study.contacts?.length
      ? html`${table(
          ['Body', 'Body', 'Type'],
          contactsNow(study).map(({ one, other, apart }) => row([one, other, apart ? 'Apart' : 'Bonded'])),
        )}
        <p class="dim">Kelderon's solver joins touching bodies as bonded (glued) — they share the mesh where they meet. Separation and sliding contacts aren't in Kelderon yet.</p>`
      : 'No contacts yet — run Automatic Contacts to find bodies that touch.',
  );

function loadCaseMenu(study: SimulationStudy): void {
  const setAll = (suppressed: boolean, said: string) => () => {
    changeSetup(study, () => (study.loads = study.loads.map(load => ({ ...load, suppressed }))));
    toast(said);
  };
  menuUnder('sim_load', [
    item('New Load Case (copy of this study)', () => cloneStudy(study)),
    item('Suppress All Loads', setAll(true, 'All loads suppressed')),
    item('Unsuppress All Loads', setAll(false, 'All loads active')),
  ]);
}

/** The dialog is gone by then, and its last rebuild done. */
const AFTER_DIALOG_MS = 50;

addCommands({
  sim_newstudy: command<{ type: StudyType }>({
    defaults: () => ({ type: 'static' }),
    fields: () => [
      choice('type', 'Study Type', ...optionsFrom(STUDY_TYPES)),
      {
        key: 'info',
        type: 'info',
        text: cmd => DESCRIPTIONS[cmd.values.type],
        when: v => !!DESCRIPTIONS[v.type],
      },
    ],
    onOk({ values }) {
      newStudy(values.type);
      // The search finds the command in every workspace.
      if (!stage.open) setTimeout(() => showWorkspace('simulation'));
    },
  }),
  sim_solve: command<{ where: string; meshRes: MeshSize }>({
    okLabel: 'Solve',
    defaults: () => ({ where: 'local', meshRes: simStudy()?.meshRes ?? 'medium' }),
    fields() {
      const study = simStudy();
      const issues = study ? studyIssues(study) : [NO_STUDY];
      const lines = issues.length ? issues.map(issue => `⚠ ${issue}`) : ['✓ Ready to solve'];
      return [
        choice(
          'where',
          'Solve',
          ['local', 'On this computer'],
          ['cloud', 'In the cloud (an outside service, not offered)'],
        ),
        MESH_SIZE,
        {
          key: 'info',
          type: 'info',
          text: () => html`<div><b>${study?.name}</b>${lines.map(line => html`<p>${line}</p>`)}</div>`,
        },
      ];
    },
    onOk({ values: { where, meshRes } }) {
      const study = simStudy();
      if (!study) return true;
      if (meshRes !== study.meshRes) changeSetup(study, () => (study.meshRes = meshRes));
      if (where === 'local') setTimeout(() => simSolve(study), AFTER_DIALOG_MS);
      else toast('Solving in the cloud is an outside service — Kelderon solves on this computer');
      return where === 'local';
    },
  }),
  sim_clone: { run: withStudy(cloneStudy) },
  sim_loadcase: { run: withStudy(loadCaseMenu) },
  sim_simplify: { run: () => menuUnder('sim_simplify', ['simp1', 'simp3']) },
  sim_autocontact: { run: withStudy(simAutoContacts) },
  sim_manualcontact: { run: withStudy(simAutoContacts) },
  sim_managecontacts: { run: withStudy(manageContacts) },
  sim_dof: { run: withStudy(simDofView) },
  sim_precheck: { run: withStudy(simPrecheck) },
  sim_jobstatus: { run: withStudy(jobStatus) },
});
