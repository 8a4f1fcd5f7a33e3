// What the toolbar shows for the schematic and the board.
import type { Panel } from '../../app/shell/toolbar/panels';

// biome-ignore format: menus are written in their groups
export const TABS: Record<string, Panel[]> = {
  SCHEMATIC: [
    {
      name: 'DESIGN',
      tools: ['el_place', 'el_net', 'el_label', 'el_name', 'el_value'],
      menu: ['el_place', 'el_net', 'el_label', 'el_name', 'el_value', 'el_props'],
    },
    {
      name: 'MODIFY',
      tools: ['el_move', 'el_copy', 'el_rotate', 'el_mirror', 'el_delete'],
      menu: ['el_move', 'el_copy', 'el_rotate', 'el_mirror', '-', 'el_delete', '-', 'el_undo', 'el_redo'],
    },
    { name: 'RULES CHECK', tools: ['el_erc'] },
    { name: 'SIMULATE', tools: ['el_simulate'], menu: ['el_simulate', 'el_spice'] },
    { name: 'DOCUMENT', tools: ['el_schtext'] },
    {
      name: 'OUTPUT',
      tools: ['el_bom', 'el_netlist'],
      menu: ['el_bom', 'el_netlist', 'el_spice', '-', 'el_schpdf'],
    },
    { name: 'SWITCH', tools: ['el_tobrd', 'el_push3d'] },
  ],
  '2D PCB': [
    {
      name: 'BOARD',
      tools: ['el_outline', 'el_boardsize', 'el_hole', 'el_text'],
      menu: ['el_boardsize', 'el_outline', 'el_hole', 'el_text'],
    },
    { name: 'PLACE', tools: ['el_move', 'el_rotate', 'el_flip', 'el_sync'] },
    {
      name: 'ROUTE',
      tools: ['el_route', 'el_autoroute', 'el_ripup', 'el_via'],
      menu: ['el_route', 'el_autoroute', 'el_ripup', 'el_ripupall', 'el_via', 'el_layer'],
    },
    { name: 'POLYGON', tools: ['el_polygon'] },
    { name: 'RULES DRC', tools: ['el_drc', 'el_rules'] },
    { name: 'INSPECT', tools: ['el_measure', 'el_layers'] },
    {
      name: 'OUTPUT',
      tools: ['el_cam', 'el_bom', 'el_pnp'],
      menu: ['el_bom', 'el_cam', 'el_drill', 'el_pnp'],
    },
    { name: 'SWITCH', tools: ['el_tosch', 'el_push3d'] },
  ],
  '3D PCB': [
    { name: 'PCB', tools: ['el_push3d'] },
    { name: 'SWITCH', tools: ['el_tosch', 'el_tobrd'], menu: ['el_tobrd', 'el_tosch'] },
  ],
};
