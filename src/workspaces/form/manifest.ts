/*
 * Describes the form workspace to the app: its mode, tabs and shortcut keys.
 */
import type { Manifest } from '../../app/workspace/types';
import { TABS } from './tabs';

export const manifest: Manifest = {
  id: 'form',
  mode: { feature: 'form', finishFirst: 'Finish the form first' },
  tabs: TABS,
  keys: { fm_display: 'Alt+1', scripts: 'Shift+S', appearance: 'A', measure: 'I' },
};
