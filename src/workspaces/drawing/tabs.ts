// What the toolbar shows for a drawing of the model.
import type { Panel } from '../../app/shell/toolbar/panels';

// biome-ignore format: menus are written in their groups
export const TABS: Record<string, Panel[]> = {
  DRAWING: [
    {
      name: 'CREATE',
      tools: ['dwg_baseview', 'dwg_projview', 'dwg_sectionview', 'dwg_detailview'],
      menu: [
        'dwg_baseview', 'dwg_projview', 'dwg_auxview', 'dwg_sectionview', 'dwg_detailview', 'dwg_breakview',
        '-', 'dwg_sheet',
      ],
    },
    {
      name: 'MODIFY',
      tools: ['dwg_move', 'dwg_rotate'],
      menu: ['dwg_move', 'dwg_rotate', 'dwg_breakalign', 'dwg_editview', '-', 'dwg_title'],
    },
    {
      name: 'GEOMETRY',
      tools: ['dwg_centerline', 'dwg_centermark'],
      menu: ['dwg_centerline', 'dwg_centermark', 'dwg_cmpattern', 'dwg_edgeext'],
    },
    {
      name: 'DIMENSIONS',
      tools: [
        'dwg_dimension', 'dwg_linear', 'dwg_aligned', 'dwg_angular', 'dwg_radius', 'dwg_diameter',
        'dwg_ordinate', 'dwg_baseline', 'dwg_chain',
      ],
      menu: [
        'dwg_dimension',
        '-', 'dwg_linear', 'dwg_aligned', 'dwg_angular', 'dwg_radius', 'dwg_diameter', 'dwg_ordinate',
        '-', 'dwg_baseline', 'dwg_chain', 'dwg_dimbreak',
      ],
    },
    { name: 'TEXT', tools: ['dwg_text', 'dwg_leader', 'dwg_note'] },
    {
      name: 'SYMBOLS',
      tools: ['dwg_surface', 'dwg_datum', 'dwg_fcf'],
      menu: [
        'dwg_surface', 'dwg_datum', 'dwg_fcf', 'dwg_weld', '-', 'dwg_edgesym', 'dwg_taper', 'dwg_slope',
      ],
    },
    {
      name: 'INSERT',
      tools: ['dwg_partslist', 'dwg_balloon'],
      menu: [
        'dwg_image', 'dwg_partslist', 'dwg_balloon', 'dwg_renumber', 'dwg_bendid', 'dwg_bendtable',
        'dwg_holetable', 'dwg_table',
      ],
    },
    {
      name: 'EXPORT',
      tools: ['dwg_pdf', 'dwg_dwg', 'dwg_dxf'],
      menu: ['dwg_pdf', 'dwg_dwg', 'dwg_dxf', 'dwg_csv', 'dwg_png'],
    },
  ],
};
