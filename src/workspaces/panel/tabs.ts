// What the toolbar shows for panelboards.
import type { Panel } from '../../app/shell/toolbar/panels';

// biome-ignore format: menus are written in their groups
const PANELS: Panel[] = [
  { name: 'PANEL', tools: ['pn_new', 'pn_dup'], menu: ['pn_new', 'pn_dup', 'pn_rename', '-', 'pn_delete'] },
  { name: 'BREAKERS', tools: ['pn_add1', 'pn_add2', 'pn_add3'] },
  { name: 'VIEW', tools: ['pn_sched', 'pn_layout'] },
  { name: 'OUTPUT', tools: ['pn_print'] },
];

export const TABS = { SCHEDULE: PANELS, LAYOUT: PANELS };
