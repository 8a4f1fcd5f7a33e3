import { entryFor } from '../../app/shell/run';
import { A } from '../../app/state';
import { workspaceEntry } from '../../app/workspace/menu';
import type { Manifest } from '../../app/workspace/types';
import './follow';
import { isGenerative, simPart } from './state';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'simulation',
  switcher: {
    label: () => (isGenerative() ? 'GENERATIVE DESIGN' : 'SIMULATION'),
    ...{ name: 'Simulation', icon: 'simulation', order: 70, ring: true },
  },
  menu: () => [
    {
      order: 10,
      item: entryFor('gen_enter', 'Generative Design', {
        icon: 'generative',
        ...(A.workspace === 'simulation' && isGenerative() && { check: true }),
      }),
    },
    { order: 70, item: workspaceEntry('simulation') },
  ],
  asBuilt: true,
  tabs: TABS,
  shownTabs: () => (isGenerative() ? ['DEFINE', 'EXPLORE'] : ['SETUP', 'RESULTS']),
  commands: {
    sim_newstudy: 'New Study',
    sim_settings: 'Study Settings',
    sim_materials: 'Study Materials',
    sim_constraint: 'Structural Constraints',
    sim_load: 'Structural Loads',
    sim_gravity: 'Linear Global Load',
    sim_loadcase: ['Load Case', 'sim_load'],
    sim_clone: ['Clone Study', 'sim_newstudy'],
    sim_simplify: ['Simplify', 'simp1'],
    sim_autocontact: ['Automatic Contacts', 'sim_contact'],
    sim_manualcontact: ['Manual Contacts', 'sim_contact'],
    sim_managecontacts: ['Manage Contacts', 'sim_contact'],
    sim_dof: 'Degrees of Freedom View',
    sim_precheck: 'Pre-check',
    sim_solve: 'Solve',
    sim_jobstatus: ['Job Status', 'sim_solve'],
    sim_meshview: ['Mesh View', 'mesh'],
    sim_results: 'Results',
    sim_summary: ['Results Summary', 'sim_results'],
    sim_promote: ['Promote Shape to Mesh Body', 'mesh'],
    sim_safety: 'Safety Factor',
    sim_stress: 'Stress',
    sim_displacement: 'Displacement',
    sim_strain: ['Strain', 'sim_stress'],
    sim_reaction: ['Reaction Force', 'sim_load'],
    sim_contactp: ['Contact Pressure', 'sim_contact'],
    sim_probe: ['Probe', 'sim_results'],
    sim_clearprobes: ['Clear Probes', 'delete'],
    sim_slice: ['Slice Plane', 'section'],
    sim_minmax: ['Show Min/Max', 'sim_legend'],
    sim_animate: 'Animate',
    sim_legend: 'Legend',
    sim_deform: 'Deformation Scale',
    sim_showmesh: ['Show Mesh', 'mesh'],
    sim_finish: 'Finish Results',
    gen_enter: ['Generative Design', 'generative'],
    gen_setup: 'Generative Setup',
    gen_preserve: 'Preserve Geometry',
    gen_obstacle: 'Obstacle Geometry',
    gen_generate: 'Generate',
    gen_explore: 'Explore Outcomes',
    gen_export: 'Create Body',
  },
  keys: {
    sim_newstudy: 'N',
    sim_settings: 'E',
    sim_constraint: 'C',
    sim_load: 'L',
    sim_dof: 'Ctrl+D',
    sim_results: 'Ctrl+R',
    scripts: 'Shift+S',
  },
  controlKeys: true,
  document: { sim: simPart },
  editor: () => import('./editor'),
};
