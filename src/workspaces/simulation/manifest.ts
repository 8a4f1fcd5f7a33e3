import { kept } from '../../app/document/part';
import { entryFor } from '../../app/shell/run';
import { workspaceEntry } from '../../app/workspace/menu';
import type { Manifest } from '../../app/workspace/types';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'simulation',
  switcher: { label: 'SIMULATION', name: 'Simulation', icon: 'simulation', order: 70, ring: true },
  menu: () => [
    { order: 10, item: entryFor('gen_setup', 'Generative Design', { icon: 'generative' }) },
    { order: 70, item: workspaceEntry('simulation') },
  ],
  tabs: TABS,
  commands: { gen_setup: 'Generative Design' },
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
  document: { sim: kept() },
};
