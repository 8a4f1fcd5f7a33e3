// The controls workspace: programs, screens, machines and panel drawings of one project, and their simulator.
import type { Editor } from '../../app/workspace/types';
import * as controls from '../../engine/controls';
import * as fbd from '../../engine/fbd';
import * as conversions from '../../engine/plcconv';
import { drawBrowser } from '../../app/document/hooks';
import { menuOpen } from '../../ui/menu';
import './controls.css';
import { ui } from './core';
import { ctImportL5X } from './logic';
import { renderCtBrowser } from './tree';

import.meta.glob('./*/register.ts', { eager: true });

Object.assign(globalThis, {
  __CT: ui,
  __CTL: controls,
  __FBD: fbd,
  __CONV: conversions,
  __renderBrowser: drawBrowser,
  __ctImportL5X: (text: string) => ctImportL5X(ui, text),
});

export const editor: Editor = {
  enter: () => ui.enter(),
  exit: () => ui.exit(),
  designChanged: () => ui.designChanged(),
  onKey: event => !menuOpen() && ui.onKey(event),
  onControlKey: event => event.key.toLowerCase() === 'd' && ui.onKey(event),
  toolWaits: () => ui.tool !== 'select',
  escape() {
    ui.stopSim();
    return true;
  },
  // The model is out of sight here, so Delete must not reach it.
  remove: () => undefined,
  hidesModel: () => true,
  tree: renderCtBrowser,
  undo: { undo: () => ui.undo(), redo: () => ui.redo(), steps: () => ui.history.steps() },
};
