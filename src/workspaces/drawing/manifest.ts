import { kept } from '../../app/document/part';
import type { Manifest } from '../../app/workspace/types';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'drawing',
  switcher: { label: 'DRAWING', name: 'Drawing', icon: 'drawing', order: 100 },
  tabs: TABS,
  menu: () => [{ order: 100, item: ['Drawing', ['dwg_create', 'dwg_createanim']] }],
  keys: {
    dwg_projview: 'P',
    dwg_move: 'M',
    dwg_centermark: 'C',
    dwg_dimension: 'D',
    dwg_text: 'T',
    dwg_balloon: 'B',
  },
  commands: { dwg_create: ['From Design', 'drawing'], dwg_createanim: ['From Animation', 'animation'] },
  document: { drawings: kept([], Array.isArray) },
};
