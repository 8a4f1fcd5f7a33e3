import { A } from '../../app/state';
import type { Manifest } from '../../app/workspace/types';
import { NAMES } from './names';
import { controlsParts } from './state';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'controls',
  switcher: { label: 'CONTROLS', name: 'Control Panel', icon: 'ct_sheet', order: 60 },
  tabs: TABS,
  // Without keys of its own it would take those of the model, which is out of sight here.
  keys: { scripts: 'Shift+S' },
  commands: NAMES,
  document: controlsParts,
  holdsWork: () =>
    !!A.controls?.sheets.some(sheet => !('cells' in sheet) || sheet.kind || Object.keys(sheet.cells).length),
  editor: () => import('./editor'),
};
