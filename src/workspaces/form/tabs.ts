// What the toolbar shows while a form is edited.
import type { Panel } from '../../app/shell/toolbar/panels';

// biome-ignore format: menus are written in their groups
export const TABS: Record<string, Panel[]> = {
  FORM: [
    {
      name: 'CREATE',
      tools: ['fm_box', 'fm_plane', 'fm_cylinder', 'fm_sphere', 'fm_torus', 'fm_quadball', 'fm_extrude'],
      menu: [
        'fm_box', 'fm_plane', 'fm_cylinder', 'fm_sphere', 'fm_torus', 'fm_quadball', 'fm_pipe', 'fm_face',
        '-', 'fm_extrude', 'fm_revolve', 'fm_sweep', 'fm_loft',
      ],
    },
    {
      name: 'MODIFY',
      tools: [
        'fm_edit', 'fm_insertedge', 'fm_subdivide', 'fm_bevel', 'fm_crease', 'fm_uncrease', 'fm_erase',
      ],
      menu: [
        'fm_edit', 'fm_insertedge', 'fm_subdivide', 'fm_insertpoint', 'fm_mergeedge', 'fm_bridge',
        'fm_fillhole', 'fm_erase', 'fm_weld', 'fm_unweld',
        '-', 'fm_crease', 'fm_uncrease', 'fm_bevel', 'fm_slide', 'fm_pull', 'fm_flatten', 'fm_straighten',
        'fm_smooth', 'fm_match', 'fm_interpolate', 'fm_thicken', 'fm_freeze', 'fm_unfreeze',
        '-', 'fm_ring',
      ],
    },
    {
      name: 'SYMMETRY',
      tools: ['fm_mirrorint', 'fm_mirrordup', 'fm_circdup'],
      menu: ['fm_mirrorint', 'fm_circint', 'fm_mirrordup', 'fm_circdup', 'fm_clearsym', 'fm_isosym'],
    },
    {
      name: 'UTILITIES',
      tools: ['fm_display', 'fm_repair'],
      menu: ['fm_display', 'fm_repair', 'fm_uniform', 'fm_convert', 'fm_edgepreview'],
    },
    { name: 'FINISH FORM', tools: ['fm_finish'] },
  ],
};
