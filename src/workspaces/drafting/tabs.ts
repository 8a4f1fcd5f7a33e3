// What the toolbar shows on the drafting board.
import type { Panel } from '../../app/shell/toolbar/panels';

// biome-ignore format: menus are written in their groups
export const TABS: Record<string, Panel[]> = {
  DRAFTING: [
    {
      name: 'DRAW',
      tools: ['df_line', 'df_pline', 'df_circle', 'df_arc', 'df_rect', 'df_hatch'],
      menu: [
        'df_line', 'df_pline', 'df_rect', 'df_polygon', '-', 'df_circle', 'df_arc', 'df_ellipse', 'df_spline',
        'df_point', '-', 'df_hatch',
      ],
    },
    {
      name: 'MODIFY',
      tools: ['df_move', 'df_copy', 'df_rotate', 'df_trim', 'df_offset', 'df_fillet'],
      menu: [
        'df_move', 'df_copy', 'df_rotate', 'df_scale', 'df_mirror', 'df_stretch', 'df_array',
        '-', 'df_trim', 'df_extend', 'df_offset', 'df_fillet', 'df_chamfer',
        '-', 'df_join', 'df_explode', 'df_erase',
      ],
    },
    {
      name: 'ANNOTATE',
      tools: ['df_mtext', 'df_dimlin', 'df_dimrad', 'df_leader'],
      menu: [
        'df_mtext', 'df_text', 'df_textedit', '-', 'df_dimlin', 'df_dimali', 'df_dimrad', 'df_dimdia',
        'df_dimang', 'df_leader', '-', 'df_dimstyle',
      ],
    },
    {
      name: 'LAYERS',
      tools: ['df_layers', 'df_props', 'df_match'],
      menu: ['df_layers', 'df_props', 'df_match', '-', 'df_units', 'df_ltscale'],
    },
    { name: 'BLOCK', tools: ['df_block', 'df_insert'] },
    {
      name: 'INSPECT',
      tools: ['df_dist', 'df_area', 'df_zoomext'],
      menu: ['df_dist', 'df_area', 'df_list', '-', 'df_zoomext'],
    },
    {
      name: 'FILE',
      tools: ['df_open', 'df_save', 'df_pdf'],
      menu: ['df_new', 'df_open', '-', 'df_save', 'df_dxf', 'df_pdf', 'df_svg', '-', 'df_tosketch'],
    },
  ],
};
