import { kept } from '../../app/document/part';
import type { Manifest } from '../../app/workspace/types';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'drafting',
  switcher: { label: '2D DRAFTING', name: '2D Drafting (DWG)', icon: 'df_pline', order: 90 },
  tabs: TABS,
  document: { draft: kept(), draftName: kept() },
};
