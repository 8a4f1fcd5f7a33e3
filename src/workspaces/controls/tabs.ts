// What the toolbar shows for a controls project.
import type { Panel } from '../../app/shell/toolbar/panels';

// biome-ignore format: menus are written in their groups
export const TABS: Record<string, Panel[]> = {
  LADDER: [
    {
      name: 'CONTACTS',
      tools: ['ct_no', 'ct_nc', 'ct_pbno'],
      menu: [
        'ct_no', 'ct_nc', 'ct_pedge', 'ct_nedge', 'ct_ons',
        '-', 'ct_pbno', 'ct_pbnc', 'ct_estop', 'ct_ss', 'ct_ss3',
        '-', 'ct_lsno', 'ct_lsnc', '-', 'ct_tono', 'ct_tonc',
        '-', 'ct_ol', 'ct_fuse',
      ],
    },
    {
      name: 'OUTPUTS',
      tools: ['ct_coil', 'ct_otl'],
      menu: [
        'ct_coil', 'ct_mcoil', 'ct_srcoil', '-', 'ct_otl', 'ct_otu',
        '-', 'ct_tgl', '-', 'ct_light', 'ct_sol', 'ct_horn',
        '-', 'ct_jsr', 'ct_jmp', 'ct_lbl', 'ct_mcr',
      ],
    },
    {
      name: 'TIMER/COUNTER',
      tools: ['ct_tcoil', 'ct_ctu'],
      menu: [
        'ct_tcoil', 'ct_tof', 'ct_rto', 'ct_tp', 'ct_fls',
        '-', 'ct_ctu', 'ct_ctd', 'ct_sqo', '-', 'ct_res',
      ],
    },
    {
      name: 'COMPARE',
      tools: ['ct_grt'],
      menu: ['ct_equ', 'ct_neq', 'ct_les', 'ct_grt', 'ct_leq', 'ct_geq', '-', 'ct_lim'],
    },
    {
      name: 'MATH',
      tools: ['ct_add'],
      menu: [
        'ct_add', 'ct_sub', 'ct_mul', 'ct_div', 'ct_mod',
        '-', 'ct_neg', 'ct_abs', 'ct_sqr', 'ct_cpt',
        '-', 'ct_mov', 'ct_clr', '-', 'ct_scp', 'ct_pid',
      ],
    },
    {
      name: 'DATA',
      tools: ['ct_bsl'],
      menu: [
        'ct_band', 'ct_bor', 'ct_bxor', 'ct_bnot',
        '-', 'ct_bsl', 'ct_bsr', '-', 'ct_ffl', 'ct_ffu', 'ct_lfl', 'ct_lfu',
        '-', 'ct_cop', 'ct_fll', '-', 'ct_newfb', 'ct_fbc',
      ],
    },
    { name: 'WIRING', tools: ['ct_link', 'ct_erase'] },
    {
      name: 'SHEET',
      tools: ['ct_newsheet', 'ct_sample'],
      menu: [
        'ct_newsheet', 'ct_newst', 'ct_cover', '-', 'ct_sample', 'ct_fwdrev',
        '-', 'ct_tost', 'ct_data', 'ct_style', 'ct_props', 'ct_revs',
      ],
    },
    {
      name: 'PANEL',
      tools: ['ct_motor', 'ct_iosheet', 'ct_layout'],
      menu: ['ct_motor', 'ct_iosheet', 'ct_layout', '-', 'ct_catalog', 'ct_bom2', 'ct_heat'],
    },
    { name: 'SFC', tools: ['sf_new', 'sf_step'], menu: ['sf_new', '-', 'sf_step', 'sf_edit'] },
    {
      name: 'FBD',
      tools: ['fb_new', 'fb_and', 'fb_in'],
      menu: [
        'fb_new', '-', 'fb_in', 'fb_out', 'fb_const',
        '-', 'fb_and', 'fb_or', 'fb_xor', 'fb_not', 'fb_sr', 'fb_rs', 'fb_rtrig', 'fb_ftrig',
        '-', 'fb_ton', 'fb_tof', 'fb_tp', 'fb_ctu', 'fb_ctd',
        '-', 'fb_gt', 'fb_ge', 'fb_lt', 'fb_le', 'fb_eq', 'fb_ne',
        '-', 'fb_add', 'fb_sub', 'fb_mul', 'fb_div', 'fb_sel', 'fb_limit', 'fb_min', 'fb_max',
      ],
    },
    {
      name: 'HMI',
      tools: ['hm_screen', 'hm_button', 'hm_lamp'],
      menu: [
        'hm_screen', '-', 'hm_button', 'hm_sw', 'hm_slider', 'hm_entry',
        '-', 'hm_lamp', 'hm_value', 'hm_gauge', 'hm_bar', 'hm_motor', 'hm_valve',
        '-', 'hm_alarms', 'hm_trend', '-', 'hm_label', 'hm_nav',
      ],
    },
    {
      name: 'MACHINE',
      tools: ['mc_new'],
      menu: ['mc_challenges', 'mc_new', '-', 'mc_check', 'mc_example', '-', 'mc_parts', 'mc_faults'],
    },
    {
      name: 'SIMULATE',
      tools: ['ct_run', 'ct_tags'],
      menu: [
        'ct_run', 'ct_pause', 'ct_step', 'ct_simreset',
        '-', 'ct_tags', 'ct_trend', '-', 'ct_meter', 'ct_trouble',
      ],
    },
    { name: 'I/O', tools: ['ct_io'] },
    {
      name: 'OUTPUT',
      tools: ['ct_reports', 'ct_print'],
      menu: [
        'ct_reports', 'ct_print', 'ct_bom', 'ct_cables',
        '-', 'ct_easy', 'ct_plclink', 'ct_labels',
        '-', 'ct_export', 'ct_import',
      ],
    },
  ],
};
