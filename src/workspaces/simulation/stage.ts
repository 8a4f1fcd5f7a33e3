// The two groups of the scene that the workspace draws into.
import { Group } from 'three';
import { A } from '../../app/state';

export const simGroup = Object.assign(new Group(), { name: 'simres' });
export const simGlyphs = Object.assign(new Group(), { name: 'simglyphs' });

/** True from entering to leaving; `A.workspace` still names the workspace while it is left. */
export const stage = { open: false };

export function openStage(): void {
  stage.open = true;
  A.viewer.world.add(simGroup, simGlyphs);
}
