// How the chosen bodies are shown: see-through, and how finely they are meshed.
import type { MenuItem } from '../../ui/menu';
import { displayBodies } from '../display/bodies';
import type { Detail } from '../display/meshes';
import { rebuild } from '../document/rebuild';
import { markChanged } from '../document/title';
import { changeLook } from '../looks/inherited';
import { A } from '../state';

const allBodies = () => A.result.bodies.map(body => body.key);

/** The value that the named bodies share is ticked; without names it is for all. */
export const opacityMenu = (keys?: string[]): MenuItem => [
  'Opacity Control',
  [100, 90, 75, 50, 25, 10].map(percent => ({
    label: `${percent}%`,
    check: !!keys?.every(key => Math.round((A.looks[key]?.opacity ?? 1) * 100) === percent),
    run() {
      for (const key of keys ?? allBodies()) changeLook(key, { opacity: percent / 100 });
      markChanged();
      displayBodies();
    },
  })),
];

const DETAILS: [Detail, string][] = [
  ['low', 'Low (faster)'],
  ['medium', 'Medium'],
  ['high', 'High (smoother)'],
];

export const detailMenu = (one?: string): MenuItem => [
  'Display Detail Control',
  DETAILS.map(([detail, label]) => ({
    label,
    check: !!one && (A.detail[one] ?? 'medium') === detail,
    run() {
      for (const key of one ? [one] : allBodies()) A.detail[key] = detail;
      markChanged();
      rebuild();
    },
  })),
];
