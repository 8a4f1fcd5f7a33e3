/*
 * Describes the electronics workspace to the window: its place in the switcher, its tabs, the
 * shortcuts of each tab and the part of the document that it owns.
 */
import { kept } from '../../app/document/part';
import type { Keys, Manifest } from '../../app/workspace/types';
import { TABS } from './tabs';

/**
 * Maps command ids to keys, tab by tab, so one key can serve two commands: R draws a net on the
 * schematic and routes on the board. The solid has only the keys that switch tabs.
 */
const KEYS: Record<string, Keys> = {
  SCHEMATIC: {
    el_place: 'A',
    el_net: 'R',
    el_name: 'N',
    el_value: 'V',
    el_move: 'M',
    el_copy: 'Ctrl+C',
    el_delete: 'Del',
    el_label: 'Shift+L',
    el_schtext: 'T',
    el_erc: 'Ctrl+E',
    el_undo: 'Ctrl+Z',
    el_redo: 'Ctrl+Y',
    el_tosch: 'Ctrl+1',
    el_tobrd: 'Ctrl+2',
    el_to3d: 'Ctrl+3',
    scripts: 'Alt+Shift+S',
  },
  '2D PCB': {
    el_route: 'R',
    el_name: 'N',
    el_value: 'V',
    el_move: 'M',
    el_copy: 'Ctrl+C',
    el_delete: 'Del',
    el_hole: 'H',
    el_text: 'T',
    el_ripup: 'U',
    el_via: 'Alt+V',
    el_drc: 'Ctrl+D',
    el_undo: 'Ctrl+Z',
    el_redo: 'Ctrl+Y',
    el_tosch: 'Ctrl+1',
    el_tobrd: 'Ctrl+2',
    el_to3d: 'Ctrl+3',
    scripts: 'Alt+Shift+S',
  },
  '3D PCB': { el_tosch: 'Ctrl+1', el_tobrd: 'Ctrl+2', el_to3d: 'Ctrl+3' },
};

export const manifest: Manifest = {
  id: 'electronics',
  switcher: { label: 'ELECTRONICS', name: 'Electronics', icon: 'el_board', order: 40, ring: true },
  tabs: TABS,
  // The names in `KEYS` must match those of the tabs; any other name gives undefined.
  keys: tab => KEYS[tab],
  controlKeys: true,
  document: { elec: kept() },
};
