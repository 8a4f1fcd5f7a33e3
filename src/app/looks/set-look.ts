// Changes to how bodies look and what they are made of. They are saved with the design and take no undo step.
import type { BodyLook } from '../../viewer/types';
import { displayBodies } from '../display/bodies';
import { refreshOverlay } from '../display/overlay';
import { markChanged } from '../document/title';
import { APPEARANCES } from './appearances';
import { changeLook } from './inherited';

export function setLook(keys: string[], change: BodyLook): void {
  for (const key of keys) changeLook(key, change);
  markChanged();
  displayBodies();
  refreshOverlay();
}

/** An appearance without an opacity of its own leaves the body's as it is. */
export function applyAppearance(keys: string[], name: string): void {
  const { opacity } = APPEARANCES[name];
  setLook(keys, { appearance: name, ...(opacity && { opacity }) });
}
