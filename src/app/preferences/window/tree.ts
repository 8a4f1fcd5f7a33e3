// How the pages of preferences hang together.

export interface PrefNode {
  /**
   * Identifies the page: it looks up the content in PREF_PAGES and marks the open branches in
   * A.prefOpen.
   */
  k: string;
  /**
   * Only a caption. It may repeat, as "Design" does, so never search by it.
   */
  t: string;
  c?: PrefNode[];
}

/**
 * A page without children gets no c at all, because an empty array would count as true and give
 * the page a twist button.
 */
const page = (k: string, t: string, ...c: PrefNode[]): PrefNode => (c.length ? { k, t, c } : { k, t });
const STUDIES = 'Simulation and Generative Design';

export const PREF_TREE: PrefNode[] = [
  page(
    'general',
    'General',
    page('api', 'API'),
    page(
      'design',
      'Design',
      page('assembly', 'Assembly and Hybrid Designs'),
      page('configs', 'Configurations'),
    ),
    page('manufacture', 'Manufacture', page('optional', 'Optional Features')),
    page(
      'electronics',
      'Electronics',
      page('ecolor', 'Color'),
      page('emisc', 'Misc'),
      page('egrid', 'Default Grid and Units'),
      page('evalues', 'Default Values'),
      page('edrill', 'Drill Legend'),
      page('edir', 'Directory'),
      page('e3d', '3D PCB'),
    ),
    page('render', 'Render'),
    page('drawing', 'Drawing'),
    page('simgen', STUDIES),
  ),
  page('tokens', 'Tokens'),
  page('material', 'Material'),
  page('graphics', 'Graphics', page('rdp', 'RDP Optimization')),
  page('network', 'Network'),
  page('datacoll', 'Data Collection and Use'),
  page('unitdisplay', 'Unit and Value Display', page('unitdisplay_sim', STUDIES)),
  page(
    'defunits',
    'Default Units',
    page('du_manufacture', 'Manufacture'),
    page('du_design', 'Design'),
    page('du_sim', STUDIES),
  ),
  page('preview', 'Preview Features'),
  page('compat', 'Compatibility & Troubleshooting'),
];

/** The nodes from the top down to a page; none when the tree lacks it. */
export function pathTo(key: string, nodes = PREF_TREE): PrefNode[] {
  // Searches depth first and takes the first match, so keys must be unique in the whole tree. For
  // "assembly" the result is the nodes general, design, assembly.
  for (const node of nodes) {
    // At the wanted page the search stops, and the callers further up each put their own node in
    // front.
    const below = node.k === key ? [] : pathTo(key, node.c ?? []);
    if (node.k === key || below.length) return [node, ...below];
  }
  return [];
}
