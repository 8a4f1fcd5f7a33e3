import { A } from '../../app/state';
import { withEditor } from '../../app/workspace/editors';
import type { Manifest } from '../../app/workspace/types';
import { menuHooks, type MenuItem } from '../../ui/menu';
import { drawingsPart, showDrawing } from './state';
import { TABS } from './tabs';

function menu(): MenuItem[] {
  const drawings = A.drawings.map(d => ({
    label: d.name,
    icon: 'drawing',
    ...(d === A.drawing && { check: true }),
    run: () => void withEditor('drawing', () => showDrawing(d)),
  }));
  const from = (source: string, id: string) => ({ ...menuHooks.command(id), label: `From ${source}` });
  return [
    from('Design', 'dwg_create'),
    from('Animation', 'dwg_createanim'),
    ...(drawings.length ? ['-', ...drawings] : []),
  ];
}

export const manifest: Manifest = {
  id: 'drawing',
  switcher: { label: 'DRAWING', name: 'Drawing', icon: 'drawing', order: 100 },
  asBuilt: true,
  tabs: TABS,
  menu: () => [{ order: 100, item: ['Drawing', menu()] }],
  keys: {
    dwg_projview: 'P',
    dwg_move: 'M',
    dwg_centermark: 'C',
    dwg_dimension: 'D',
    dwg_text: 'T',
    dwg_balloon: 'B',
  },
  commands: {
    dwg_create: ['Create Drawing', 'drawing'],
    dwg_createanim: ['Create Drawing from Animation', 'animation'],
    dwg_baseview: 'Base View',
    dwg_projview: 'Projected View',
    dwg_auxview: 'Auxiliary View',
    dwg_sectionview: 'Section View',
    dwg_detailview: 'Detail View',
    dwg_breakview: 'Break View',
    dwg_sheet: 'Sheet Settings',
    dwg_move: 'Move',
    dwg_rotate: 'Rotate',
    dwg_breakalign: 'Break Alignment',
    dwg_editview: 'Edit View',
    dwg_title: 'Title Block',
    dwg_centerline: 'Centerline',
    dwg_centermark: 'Center Mark',
    dwg_cmpattern: 'Center Mark Pattern',
    dwg_edgeext: 'Edge Extension',
    dwg_dimension: 'Dimension',
    dwg_linear: 'Linear Dimension',
    dwg_aligned: 'Aligned Dimension',
    dwg_angular: 'Angular Dimension',
    dwg_radius: 'Radius Dimension',
    dwg_diameter: 'Diameter Dimension',
    dwg_ordinate: 'Ordinate Dimension',
    dwg_baseline: 'Baseline Dimension',
    dwg_chain: 'Chain Dimension',
    dwg_dimbreak: 'Dimension Break',
    dwg_text: 'Text',
    dwg_leader: 'Leader',
    dwg_note: 'Note',
    dwg_surface: 'Surface Texture',
    dwg_datum: 'Datum Identifier',
    dwg_fcf: 'Feature Control Frame',
    dwg_weld: 'Weld Symbol',
    dwg_edgesym: 'Edge Symbol',
    dwg_taper: 'Taper Symbol',
    dwg_slope: 'Slope Symbol',
    dwg_image: 'Image',
    dwg_partslist: 'Parts List',
    dwg_balloon: 'Balloon',
    dwg_renumber: 'Renumber Balloons',
    dwg_bendid: 'Bend Identifier',
    dwg_bendtable: 'Bend Table',
    dwg_holetable: 'Hole Table',
    dwg_table: 'Table',
    dwg_pdf: 'Output PDF',
    dwg_dwg: 'Output DWG',
    dwg_dxf: 'Output DXF',
    dwg_csv: 'Output CSV',
    dwg_png: 'Output Sheet as Image',
  },
  document: { drawings: drawingsPart },
  holdsWork: () => A.drawings.length > 0,
  editor: () => import('./editor'),
};
