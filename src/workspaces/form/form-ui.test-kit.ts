// For tests: a form editor without a window, seen from above at ten pixels to the millimetre.
import { Group, Ray, Vector3 } from 'three';
import type { Vec3 } from '../../base/vec';
import type { FormCage } from '../../engine/form/cage';
import { FormUI } from './form-ui';
import type { FormSelItem } from './selection';

/** `picks` are written like "f1 e0_4 v7". */
export function editing(cage: FormCage, picks = '', modelEdges: [Vec3, Vec3][] = []) {
  const said: string[] = [];
  const ui = new FormUI({
    world: new Group(),
    sight: () => ({
      project: ([x, y]) => [10 * x, 10 * y],
      ray: (x, y) => new Ray(new Vector3(x / 10, y / 10, 999), new Vector3(0, 0, -1)),
    }),
    modelEdges: () => modelEdges,
    toast: message => said.push(message),
    onChange: () => undefined,
    beforeSel: () => undefined,
    onSel: () => undefined,
  });
  ui.enter(cage);
  ui.cage.frozen = cage.frozen;
  const item = (pick: string) => ({
    kind: pick[0],
    id: pick[0] === 'e' ? pick.slice(1) : Number(pick.slice(1)),
  });
  ui.select(picks.split(' ').filter(Boolean).map(item) as FormSelItem[]);
  return { ui, said };
}
