// The generative study that is shown, and its settings.
import { A } from '../../../app/state';
import type { SimulationStudy } from '../../../engine/fem/study/types';
import { type GenerativeSettings, settingsFrom } from '../../../engine/generative';
import { stage } from '../stage';
import { isGenerative, simStudy } from '../state';

export const genStudy = (): SimulationStudy | undefined => (isGenerative() ? simStudy() : undefined);
export const shownGenStudy = (): SimulationStudy | undefined => (stage.open ? genStudy() : undefined);

/** Without the bodies that the design no longer has. Hidden ones count. */
export function genOf({ gen }: Pick<SimulationStudy, 'gen'>): GenerativeSettings {
  const settings = settingsFrom(gen);
  const present = (keys: string[]) => keys.filter(key => A.result.bodies.some(body => body.key === key));
  return { ...settings, preserve: present(settings.preserve), obstacles: present(settings.obstacles) };
}
