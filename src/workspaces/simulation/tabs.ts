// What the toolbar shows for studies and their results.
import type { Panel } from '../../app/shell/toolbar/panels';

// biome-ignore format: menus are written in their groups
export const TABS: Record<string, Panel[]> = {
  SETUP: [
    {
      name: 'STUDY',
      tools: ['sim_newstudy', 'sim_settings'],
      menu: ['sim_newstudy', 'sim_settings', 'sim_clone'],
    },
    { name: 'SIMPLIFY', tools: ['sim_simplify'] },
    { name: 'MATERIALS', tools: ['sim_materials', 'sim_filaments', 'sim_managemat'] },
    { name: 'CONSTRAINTS', tools: ['sim_constraint'] },
    { name: 'LOADS', tools: ['sim_load', 'sim_gravity'], menu: ['sim_load', 'sim_gravity', 'sim_loadcase'] },
    {
      name: 'CONTACTS',
      tools: ['sim_autocontact', 'sim_manualcontact'],
      menu: ['sim_autocontact', 'sim_manualcontact', 'sim_managecontacts'],
    },
    { name: 'DISPLAY', tools: ['sim_dof', 'sim_meshview'] },
    {
      name: 'SOLVE',
      tools: ['sim_precheck', 'sim_solve'],
      menu: ['sim_precheck', 'sim_solve', 'sim_jobstatus'],
    },
    { name: 'RESULTS', tools: ['sim_results'], menu: ['sim_results', 'sim_summary', 'sim_promote'] },
  ],
  RESULTS: [
    {
      name: 'RESULTS',
      tools: ['sim_safety', 'sim_stress', 'sim_displacement', 'sim_strain', 'sim_reaction'],
      menu: ['sim_safety', 'sim_stress', 'sim_displacement', 'sim_strain', 'sim_reaction', 'sim_contactp'],
    },
    {
      name: 'INSPECT',
      tools: ['sim_probe', 'sim_slice', 'sim_summary'],
      menu: [
        'sim_probe', 'sim_clearprobes', '-', 'sim_slice', 'sim_minmax',
        '-', 'sim_summary', 'sim_promote',
      ],
    },
    {
      name: 'DISPLAY',
      tools: ['sim_animate', 'sim_legend', 'sim_deform'],
      menu: ['sim_animate', 'sim_legend', 'sim_deform', 'sim_showmesh'],
    },
    { name: 'FINISH RESULTS', tools: ['sim_finish'] },
  ],
  DEFINE: [
    { name: 'STUDY', tools: ['sim_newstudy', 'gen_setup'], menu: ['sim_newstudy', 'gen_setup', 'sim_clone'] },
    { name: 'DESIGN SPACE', tools: ['gen_preserve', 'gen_obstacle'] },
    { name: 'CONSTRAINTS', tools: ['sim_constraint'] },
    { name: 'LOADS', tools: ['sim_load', 'sim_gravity'] },
    { name: 'GENERATE', tools: ['sim_precheck', 'gen_generate'] },
    { name: 'EXPLORE', tools: ['gen_explore'], menu: ['gen_explore', 'gen_export'] },
  ],
  EXPLORE: [
    { name: 'OUTCOMES', tools: ['gen_explore', 'gen_export'] },
    { name: 'DEFINE', tools: ['gen_setup', 'gen_generate'] },
  ],
};
