import type { Manifest } from '../../app/workspace/types';
import { OP_TYPES } from '../../engine/cam/kinds';
import { camPart } from './state';
import { TABS } from './tabs';

const operations = [...OP_TYPES].map(([kind, { name, icon }]) => [`mfg_${kind}`, [name, icon]]);

export const manifest: Manifest = {
  id: 'manufacture',
  switcher: { label: 'MANUFACTURE', name: 'Manufacture', icon: 'mfg_setup', order: 80, ring: true },
  asBuilt: true,
  tabs: TABS,
  keys: { mfg_generate: 'Ctrl+G', log: 'Ctrl+L', scripts: 'Shift+S' },
  controlKeys: true,
  commands: {
    ...Object.fromEntries(operations),
    mfg_setup: 'Setup',
    mfg_stock: ['Stock Setup', 'mfg_setup'],
    mfg_wcs: ['Work Coordinate System', 'mfg_setup'],
    mfg_generate: 'Generate',
    mfg_simulate: 'Simulate',
    mfg_machinesim: ['Machine Simulation', 'mfg_simulate'],
    mfg_post: 'Post Process',
    mfg_ncprogram: ['NC Program', 'mfg_post'],
    mfg_setupsheet: 'Setup Sheet',
    mfg_toollib: 'Tool Library',
    mfg_postlib: ['Post Library', 'mfg_post'],
    mfg_machinelib: ['Machine Library', 'mfg_setup'],
    mfg_taskmgr: ['Task Manager', 'mfg_generate'],
    mfg_printpreview: ['Print Preview', 'mfg_simulate'],
    mfg_holerecog: ['Hole Recognition', 'mfg_drill'],
  },
  document: { cam: camPart },
  editor: () => import('./editor'),
};
