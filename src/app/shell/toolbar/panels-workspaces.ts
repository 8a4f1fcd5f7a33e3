// What the toolbar shows in the other workspaces.
import { type PanelRow, panel, SELECTION } from './panels';

// biome-ignore format: menus are written in their groups
export const WORKSPACE_PANELS: Record<string, PanelRow[]> = {
  RENDER: [
    panel('SETUP', 'appearance scenesettings texmap decal'),
    panel('IN-CANVAS RENDER', 'incanvas incanvassettings'),
    panel('RENDER', 'render'),
    panel('SELECT', 'mselect', SELECTION),
  ],
  DRAWING: [
    panel('CREATE', 'dwg_baseview dwg_projview dwg_sectionview dwg_detailview', `
      dwg_baseview dwg_projview dwg_auxview dwg_sectionview dwg_detailview dwg_breakview
      / dwg_sheet / dwg_create dwg_createanim`),
    panel('MODIFY', 'dwg_move dwg_rotate', 'dwg_move dwg_rotate dwg_breakalign dwg_editview dwg_title'),
    panel('GEOMETRY', 'dwg_centerline dwg_centermark', `
      dwg_centerline dwg_centermark dwg_cmpattern dwg_edgeext`),
    panel('DIMENSIONS', 'dwg_dimension dwg_linear dwg_aligned dwg_angular dwg_radius dwg_diameter dwg_ordinate dwg_baseline dwg_chain', `
      dwg_dimension dwg_linear dwg_aligned dwg_angular dwg_radius dwg_diameter dwg_ordinate dwg_baseline
        dwg_chain dwg_dimbreak`),
    panel('TEXT', 'dwg_text dwg_leader dwg_note'),
    panel('SYMBOLS', 'dwg_surface dwg_datum dwg_fcf', `
      dwg_surface dwg_datum dwg_fcf dwg_weld dwg_edgesym dwg_taper dwg_slope`),
    panel('INSERT', 'dwg_partslist dwg_balloon', `
      dwg_image dwg_partslist dwg_balloon dwg_renumber dwg_bendid dwg_bendtable dwg_holetable dwg_table`),
    panel('EXPORT', 'dwg_pdf dwg_dwg dwg_dxf', 'dwg_pdf dwg_dwg dwg_dxf dwg_csv dwg_png'),
  ],
  DRAFTING: [
    panel('DRAW', 'df_line df_pline df_circle df_arc df_rect df_hatch', `
      df_line df_pline df_rect df_polygon df_circle df_arc df_ellipse df_spline df_point df_hatch`),
    panel('MODIFY', 'df_move df_copy df_rotate df_trim df_offset df_fillet', `
      df_move df_copy df_rotate df_scale df_mirror df_stretch df_array
      / df_trim df_extend df_offset df_fillet df_chamfer / df_join df_explode / df_erase`),
    panel('ANNOTATE', 'df_mtext df_dimlin df_dimrad df_leader', `
      df_mtext df_text df_textedit / df_dimlin df_dimali df_dimrad df_dimdia df_dimang
      / df_leader df_dimstyle`),
    panel('LAYERS', 'df_layers df_props df_match', 'df_layers df_props df_match df_units df_ltscale'),
    panel('BLOCK', 'df_block df_insert'),
    panel('INSPECT', 'df_dist df_area df_zoomext', 'df_dist df_area df_list df_zoomext'),
    panel('FILE', 'df_open df_save df_pdf', 'df_new df_open / df_save df_dxf df_pdf df_svg / df_tosketch'),
  ],
  SETUP: [
    panel('STUDY', 'sim_newstudy sim_settings', 'sim_newstudy sim_settings sim_clone'),
    panel('SIMPLIFY', 'sim_simplify', 'sim_simplify / simp1 simp2 simp3'),
    panel('MATERIALS', 'sim_materials sim_filaments sim_managemat'),
    panel('CONSTRAINTS', 'sim_constraint'),
    panel('LOADS', 'sim_load sim_gravity', 'sim_load sim_gravity sim_loadcase'),
    panel('CONTACTS', 'sim_autocontact sim_manualcontact', `
      sim_autocontact sim_manualcontact sim_managecontacts`),
    panel('DISPLAY', 'sim_dof sim_meshview'),
    panel('SOLVE', 'sim_precheck sim_solve', 'sim_precheck sim_solve sim_jobstatus'),
    panel('RESULTS', 'sim_results', 'sim_results sim_summary sim_promote'),
  ],
  DEFINE: [
    panel('STUDY', 'sim_newstudy gen_setup', 'sim_newstudy gen_setup sim_clone'),
    panel('DESIGN SPACE', 'gen_preserve gen_obstacle'),
    panel('CONSTRAINTS', 'sim_constraint'),
    panel('LOADS', 'sim_load sim_gravity'),
    panel('GENERATE', 'sim_precheck gen_generate'),
    panel('EXPLORE', 'gen_explore', 'gen_explore gen_export'),
  ],
  EXPLORE: [
    panel('OUTCOMES', 'gen_explore gen_export'),
    panel('DEFINE', 'gen_setup gen_generate'),
  ],
  ANIMATION: [
    panel('STORYBOARD', 'anim_newboard', 'anim_newboard anim_renameboard anim_deleteboard'),
    panel('TRANSFORM', 'anim_transform anim_restore anim_autoexplode anim_manualexplode', `
      anim_transform anim_restore anim_autoexplode anim_autoexplodeall anim_manualexplode anim_hide
        anim_show`),
    panel('ANNOTATION', 'anim_callout'),
    panel('VIEW', 'anim_viewaction anim_lookat anim_fit'),
    panel('PUBLISH', 'anim_publish', 'anim_publish anim_publishframes'),
  ],
  SCHEMATIC: [
    panel('DESIGN', 'el_place el_net el_label el_name el_value', `
      el_place el_net el_label el_name el_value el_props`),
    panel('MODIFY', 'el_move el_copy el_rotate el_mirror el_delete', `
      el_move el_copy el_rotate el_mirror / el_delete / el_undo el_redo`),
    panel('RULES CHECK', 'el_erc'),
    panel('SIMULATE', 'el_simulate', 'el_simulate el_spice'),
    panel('DOCUMENT', 'el_schtext'),
    panel('OUTPUT', 'el_bom el_netlist', 'el_bom el_netlist el_spice / el_schpdf'),
    panel('SWITCH', 'el_tobrd el_push3d'),
  ],
  LADDER: [
    panel('CONTACTS', 'ct_no ct_nc ct_pbno', `
      ct_no ct_nc ct_pedge ct_nedge ct_ons / ct_pbno ct_pbnc ct_estop ct_ss ct_ss3
      / ct_lsno ct_lsnc / ct_tono ct_tonc / ct_ol ct_fuse`),
    panel('OUTPUTS', 'ct_coil ct_otl', `
      ct_coil ct_mcoil ct_srcoil / ct_otl ct_otu / ct_tgl / ct_light ct_sol ct_horn
      / ct_jsr ct_jmp ct_lbl ct_mcr`),
    panel('TIMER/COUNTER', 'ct_tcoil ct_ctu', `
      ct_tcoil ct_tof ct_rto ct_tp ct_fls / ct_ctu ct_ctd ct_sqo / ct_res`),
    panel('COMPARE', 'ct_grt', 'ct_equ ct_neq ct_les ct_grt ct_leq ct_geq / ct_lim'),
    panel('MATH', 'ct_add', `
      ct_add ct_sub ct_mul ct_div ct_mod / ct_neg ct_abs ct_sqr ct_cpt / ct_mov ct_clr
      / ct_scp ct_pid`),
    panel('DATA', 'ct_bsl', `
      ct_band ct_bor ct_bxor ct_bnot / ct_bsl ct_bsr / ct_ffl ct_ffu ct_lfl ct_lfu
      / ct_cop ct_fll / ct_newfb ct_fbc`),
    panel('WIRING', 'ct_link ct_erase'),
    panel('SHEET', 'ct_newsheet ct_sample', `
      ct_newsheet ct_newst ct_cover / ct_sample ct_fwdrev
      / ct_tost ct_data ct_style ct_props ct_revs`),
    panel('PANEL', 'ct_motor ct_iosheet ct_layout', `
      ct_motor ct_iosheet ct_layout / ct_catalog ct_bom2 ct_heat`),
    panel('SFC', 'sf_new sf_step', 'sf_new / sf_step sf_edit'),
    panel('FBD', 'fb_new fb_and fb_in', `
      fb_new / fb_in fb_out fb_const / fb_and fb_or fb_xor fb_not fb_sr fb_rs fb_rtrig fb_ftrig
      / fb_ton fb_tof fb_tp fb_ctu fb_ctd / fb_gt fb_ge fb_lt fb_le fb_eq fb_ne
      / fb_add fb_sub fb_mul fb_div fb_sel fb_limit fb_min fb_max`),
    panel('HMI', 'hm_screen hm_button hm_lamp', `
      hm_screen / hm_button hm_sw hm_slider hm_entry
      / hm_lamp hm_value hm_gauge hm_bar hm_motor hm_valve / hm_alarms hm_trend
      / hm_label hm_nav`),
    panel('MACHINE', 'mc_new', 'mc_challenges mc_new / mc_check mc_example / mc_parts mc_faults'),
    panel('SIMULATE', 'ct_run ct_tags', `
      ct_run ct_pause ct_step ct_simreset / ct_tags ct_trend / ct_meter ct_trouble`),
    panel('I/O', 'ct_io'),
    panel('OUTPUT', 'ct_reports ct_print', `
      ct_reports ct_print ct_bom ct_cables / ct_easy ct_plclink ct_labels / ct_export ct_import`),
  ],
  SCHEDULE: [
    panel('PANEL', 'pn_new pn_dup', 'pn_new pn_dup pn_rename / pn_delete'),
    panel('BREAKERS', 'pn_add1 pn_add2 pn_add3'),
    panel('VIEW', 'pn_sched pn_layout'),
    panel('OUTPUT', 'pn_print'),
  ],
  '2D PCB': [
    panel('BOARD', 'el_outline el_boardsize el_hole el_text', 'el_boardsize el_outline el_hole el_text'),
    panel('PLACE', 'el_move el_rotate el_flip el_sync'),
    panel('ROUTE', 'el_route el_autoroute el_ripup el_via', `
      el_route el_autoroute el_ripup el_ripupall el_via el_layer`),
    panel('POLYGON', 'el_polygon'),
    panel('RULES DRC', 'el_drc el_rules'),
    panel('INSPECT', 'el_measure el_layers'),
    panel('OUTPUT', 'el_cam el_bom el_pnp', 'el_bom el_cam el_drill el_pnp'),
    panel('SWITCH', 'el_tosch el_push3d'),
  ],
  '3D PCB': [
    panel('PCB', 'el_push3d'),
    panel('SWITCH', 'el_tosch el_tobrd', 'el_tobrd el_tosch'),
  ],
  RESULTS: [
    panel('RESULTS', 'sim_safety sim_stress sim_displacement sim_strain sim_reaction', `
      sim_safety sim_stress sim_displacement sim_strain sim_reaction sim_contactp`),
    panel('INSPECT', 'sim_probe sim_slice sim_summary', `
      sim_probe sim_clearprobes / sim_slice sim_minmax / sim_summary sim_promote`),
    panel('DISPLAY', 'sim_animate sim_legend sim_deform', 'sim_animate sim_legend sim_deform sim_showmesh'),
    panel('FINISH RESULTS', 'sim_finish'),
  ],
  MILLING: [
    panel('SETUP', 'mfg_setup', 'mfg_setup mfg_stock mfg_wcs / mfg_toollib'),
    panel('2D', 'mfg_face mfg_adaptive2d mfg_pocket2d mfg_contour2d', `
      mfg_face mfg_adaptive2d mfg_pocket2d mfg_contour2d mfg_profile2d
      / mfg_slot mfg_dovetail mfg_trace mfg_engrave / mfg_thread mfg_bore mfg_circular
      / mfg_chamfer2d mfg_deburr`),
    panel('3D', 'mfg_adaptive mfg_pocket3d mfg_parallel', `
      mfg_adaptive mfg_pocket3d
      / mfg_parallel mfg_steep mfg_scallop mfg_contour3d mfg_ramp mfg_pencil mfg_horizontal
      / mfg_project mfg_morphedspiral mfg_spiral mfg_radial mfg_flow mfg_blend mfg_morph`),
    panel('DRILLING', 'mfg_drill mfg_bore mfg_thread', 'mfg_drill mfg_bore mfg_thread / mfg_holerecog'),
    panel('MULTI-AXIS', 'mfg_swarf mfg_mcontour', `
      mfg_swarf mfg_mcontour mfg_mclearing mfg_rotary mfg_flow5`),
    panel('ACTIONS', 'mfg_generate mfg_simulate mfg_post mfg_setupsheet', `
      mfg_generate / mfg_simulate mfg_machinesim / mfg_post mfg_ncprogram mfg_setupsheet
      / mfg_machinelib`),
    panel('MANAGE', 'mfg_toollib mfg_postlib', 'mfg_toollib mfg_postlib mfg_machinelib mfg_taskmgr'),
  ],
  TURNING: [
    panel('SETUP', 'mfg_setup', 'mfg_setup mfg_stock mfg_wcs / mfg_toollib'),
    panel('TURNING', 'mfg_turnface mfg_turnrough mfg_turnfinish mfg_turngroove', `
      mfg_turnface mfg_turnrough mfg_turnfinish mfg_turngroove mfg_turnsingle mfg_turnthread
        mfg_turnchamfer mfg_turnpart mfg_turntransfer`),
    panel('DRILLING', 'mfg_drill', 'mfg_drill / mfg_holerecog'),
    panel('ACTIONS', 'mfg_generate mfg_simulate mfg_post mfg_setupsheet', `
      mfg_generate / mfg_simulate mfg_machinesim / mfg_post mfg_ncprogram mfg_setupsheet
      / mfg_machinelib`),
    panel('MANAGE', 'mfg_toollib mfg_postlib', 'mfg_toollib mfg_postlib mfg_machinelib mfg_taskmgr'),
  ],
  ADDITIVE: [
    panel('SETUP', 'mfg_setup', 'mfg_setup mfg_wcs / mfg_toollib'),
    panel('POSITION', 'arrange'),
    panel('PRINT', 'mfg_additive mfg_printpreview'),
    panel('ACTIONS', 'mfg_generate mfg_post', 'mfg_generate / mfg_machinesim / mfg_post mfg_setupsheet'),
    panel('MANAGE', 'mfg_toollib', 'mfg_toollib mfg_machinelib mfg_taskmgr'),
  ],
  INSPECTION: [
    panel('SETUP', 'mfg_setup', 'mfg_setup mfg_stock mfg_wcs / mfg_toollib'),
    panel('PROBING', 'mfg_probewcs mfg_probegeom mfg_inspectsurf'),
    panel('ACTIONS', 'mfg_generate mfg_simulate mfg_post mfg_setupsheet', `
      mfg_generate / mfg_simulate mfg_machinesim / mfg_post mfg_ncprogram mfg_setupsheet`),
    panel('MANAGE', 'mfg_toollib mfg_postlib', 'mfg_toollib mfg_postlib mfg_machinelib mfg_taskmgr'),
  ],
  FABRICATION: [
    panel('SETUP', 'mfg_setup', 'mfg_setup mfg_stock mfg_wcs / mfg_toollib'),
    panel('CUTTING', 'mfg_profile2d'),
    panel('ACTIONS', 'mfg_generate mfg_simulate mfg_post mfg_setupsheet', `
      mfg_generate / mfg_simulate mfg_machinesim / mfg_post mfg_ncprogram mfg_setupsheet`),
    panel('MANAGE', 'mfg_toollib mfg_postlib', 'mfg_toollib mfg_postlib mfg_machinelib mfg_taskmgr'),
  ],
};
