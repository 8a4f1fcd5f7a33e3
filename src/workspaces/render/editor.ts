// Pictures and turntable videos of the model in a photographic look.
import { applyScene } from '../../app/workspace/switch';
import type { Editor } from '../../app/workspace/types';
import './output-commands';
import './render.css';
import { showScene } from './scene';
import './setup-commands';
import { renderImage } from './stills';
import { turntable } from './turntable';

declare module '../../app/script-services' {
  interface ScriptServices {
    renderImage: typeof renderImage;
  }
}

applyScene.fill(showScene);
Object.assign(globalThis, { __turntable: turntable });

export const editor: Editor = { designChanged: showScene, services: { renderImage } };
