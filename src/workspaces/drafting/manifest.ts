import { A } from '../../app/state';
import type { Manifest } from '../../app/workspace/types';
import { TYPED_ENTRIES } from './entries';
import { draftParts } from './state';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'drafting',
  switcher: { label: '2D DRAFTING', name: '2D Drafting (DWG)', icon: 'df_pline', order: 90 },
  tabs: TABS,
  commands: {
    ...Object.fromEntries(
      Object.entries(TYPED_ENTRIES).map(([id, [label, typed, icon = id]]) => [
        id,
        [`${label}  (${typed})`, icon],
      ]),
    ),
    df_zoomext: 'Zoom Extents  (Z, Enter)',
    df_new: 'New Drawing',
    df_open: 'Open DWG / DXF',
    df_save: 'Save As DWG',
    df_dxf: 'Save As DXF',
    df_pdf: 'Save As PDF',
    df_svg: ['Save As SVG', 'svg'],
    df_tosketch: 'Send to a Sketch',
  },
  document: draftParts,
  holdsWork: () => !!A.draft?.ents.length,
  editor: () => import('./editor'),
};
