// Pictures and turntable videos of the model in a photographic look.
import { A } from '../../app/state';
import { applyScene, whileIn } from '../../app/workspace/switch';
import type { Editor } from '../../app/workspace/types';
import { toast } from '../../ui/messages';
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

export const editor: Editor = {
  enter() {
    toast('Render workspace — Scene Settings sets the lighting, Render saves an image');
    whileIn('render', 250, () => A.viewer.fit());
  },
  designChanged: showScene,
  services: { renderImage },
};
