// What the toolbar shows for each way of making a part.
import { DESIGN_PANELS } from '../../app/shell/toolbar/design-tabs';
import type { Panel } from '../../app/shell/toolbar/panels';

// biome-ignore format: menus are written in their groups
export const TABS: Record<string, Panel[]> = {
  MILLING: [
    { name: 'SETUP', tools: ['mfg_setup'], menu: ['mfg_setup', 'mfg_stock', 'mfg_wcs', '-', 'mfg_toollib'] },
    {
      name: '2D',
      tools: ['mfg_face', 'mfg_adaptive2d', 'mfg_pocket2d', 'mfg_contour2d'],
      menu: [
        'mfg_face', 'mfg_adaptive2d', 'mfg_pocket2d', 'mfg_contour2d', 'mfg_profile2d',
        '-', 'mfg_slot', 'mfg_dovetail', 'mfg_trace', 'mfg_engrave',
        '-', 'mfg_thread', 'mfg_bore', 'mfg_circular',
        '-', 'mfg_chamfer2d', 'mfg_deburr',
      ],
    },
    {
      name: '3D',
      tools: ['mfg_adaptive', 'mfg_pocket3d', 'mfg_parallel'],
      menu: [
        'mfg_adaptive', 'mfg_pocket3d', '-', 'mfg_parallel', 'mfg_steep', 'mfg_scallop', 'mfg_contour3d',
        'mfg_ramp', 'mfg_pencil', 'mfg_horizontal',
        '-', 'mfg_project', 'mfg_morphedspiral', 'mfg_spiral', 'mfg_radial', 'mfg_flow', 'mfg_blend',
        'mfg_morph',
      ],
    },
    {
      name: 'DRILLING',
      tools: ['mfg_drill', 'mfg_bore', 'mfg_thread'],
      menu: ['mfg_drill', 'mfg_bore', 'mfg_thread', '-', 'mfg_holerecog'],
    },
    {
      name: 'MULTI-AXIS',
      tools: ['mfg_swarf', 'mfg_mcontour'],
      menu: ['mfg_swarf', 'mfg_mcontour', 'mfg_mclearing', 'mfg_rotary', 'mfg_flow5'],
    },
    {
      name: 'ACTIONS',
      tools: ['mfg_generate', 'mfg_simulate', 'mfg_post', 'mfg_setupsheet'],
      menu: [
        'mfg_generate', '-', 'mfg_simulate', 'mfg_machinesim',
        '-', 'mfg_post', 'mfg_ncprogram', 'mfg_setupsheet',
        '-', 'mfg_machinelib',
      ],
    },
    {
      name: 'MANAGE',
      tools: ['mfg_toollib', 'mfg_postlib'],
      menu: ['mfg_toollib', 'mfg_postlib', 'mfg_machinelib', 'mfg_taskmgr'],
    },
  ],
  TURNING: [
    { name: 'SETUP', tools: ['mfg_setup'], menu: ['mfg_setup', 'mfg_stock', 'mfg_wcs', '-', 'mfg_toollib'] },
    {
      name: 'TURNING',
      tools: ['mfg_turnface', 'mfg_turnrough', 'mfg_turnfinish', 'mfg_turngroove'],
      menu: [
        'mfg_turnface', 'mfg_turnrough', 'mfg_turnfinish', 'mfg_turngroove', 'mfg_turnsingle',
        'mfg_turnthread', 'mfg_turnchamfer', 'mfg_turnpart', 'mfg_turntransfer',
      ],
    },
    { name: 'DRILLING', tools: ['mfg_drill'], menu: ['mfg_drill', '-', 'mfg_holerecog'] },
    {
      name: 'ACTIONS',
      tools: ['mfg_generate', 'mfg_simulate', 'mfg_post', 'mfg_setupsheet'],
      menu: [
        'mfg_generate', '-', 'mfg_simulate', 'mfg_machinesim',
        '-', 'mfg_post', 'mfg_ncprogram', 'mfg_setupsheet',
        '-', 'mfg_machinelib',
      ],
    },
    {
      name: 'MANAGE',
      tools: ['mfg_toollib', 'mfg_postlib'],
      menu: ['mfg_toollib', 'mfg_postlib', 'mfg_machinelib', 'mfg_taskmgr'],
    },
  ],
  ADDITIVE: [
    { name: 'SETUP', tools: ['mfg_setup'], menu: ['mfg_setup', 'mfg_wcs', '-', 'mfg_toollib'] },
    { name: 'POSITION', tools: ['arrange'] },
    { name: 'PRINT', tools: ['mfg_additive', 'mfg_printpreview'] },
    {
      name: 'ACTIONS',
      tools: ['mfg_generate', 'mfg_post'],
      menu: ['mfg_generate', '-', 'mfg_machinesim', '-', 'mfg_post', 'mfg_setupsheet'],
    },
    { name: 'MANAGE', tools: ['mfg_toollib'], menu: ['mfg_toollib', 'mfg_machinelib', 'mfg_taskmgr'] },
  ],
  INSPECTION: [
    { name: 'SETUP', tools: ['mfg_setup'], menu: ['mfg_setup', 'mfg_stock', 'mfg_wcs', '-', 'mfg_toollib'] },
    { name: 'PROBING', tools: ['mfg_probewcs', 'mfg_probegeom', 'mfg_inspectsurf'] },
    {
      name: 'ACTIONS',
      tools: ['mfg_generate', 'mfg_simulate', 'mfg_post', 'mfg_setupsheet'],
      menu: [
        'mfg_generate', '-', 'mfg_simulate', 'mfg_machinesim',
        '-', 'mfg_post', 'mfg_ncprogram', 'mfg_setupsheet',
      ],
    },
    {
      name: 'MANAGE',
      tools: ['mfg_toollib', 'mfg_postlib'],
      menu: ['mfg_toollib', 'mfg_postlib', 'mfg_machinelib', 'mfg_taskmgr'],
    },
  ],
  FABRICATION: [
    { name: 'SETUP', tools: ['mfg_setup'], menu: ['mfg_setup', 'mfg_stock', 'mfg_wcs', '-', 'mfg_toollib'] },
    { name: 'CUTTING', tools: ['mfg_profile2d'] },
    {
      name: 'ACTIONS',
      tools: ['mfg_generate', 'mfg_simulate', 'mfg_post', 'mfg_setupsheet'],
      menu: [
        'mfg_generate', '-', 'mfg_simulate', 'mfg_machinesim',
        '-', 'mfg_post', 'mfg_ncprogram', 'mfg_setupsheet',
      ],
    },
    {
      name: 'MANAGE',
      tools: ['mfg_toollib', 'mfg_postlib'],
      menu: ['mfg_toollib', 'mfg_postlib', 'mfg_machinelib', 'mfg_taskmgr'],
    },
  ],
  UTILITIES: DESIGN_PANELS.UTILITIES,
};
