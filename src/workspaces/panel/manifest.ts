import { A } from '../../app/state';
import type { Manifest } from '../../app/workspace/types';
import { panelParts } from './state';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'panel',
  switcher: { label: 'PANEL', name: 'Panel', icon: 'grid4', order: 50 },
  tabs: TABS,
  commands: {
    pn_new: ['New Panel', 'plus'],
    pn_dup: ['Duplicate Panel', 'pattern'],
    pn_rename: ['Rename Panel', 'pencil'],
    pn_delete: ['Delete Panel', 'remove'],
    pn_add1: ['1-Pole Breaker', 'rect'],
    pn_add2: ['2-Pole Breaker', 'slot'],
    pn_add3: ['3-Pole Breaker', 'grid4'],
    pn_sched: ['Schedule', 'datapanel'],
    pn_layout: ['Layout', 'views'],
    pn_print: ['Print Schedule', 'file'],
  },
  document: panelParts,
  holdsWork: () => A.panels.length > 0,
  editor: () => import('./editor'),
};
