// Clicks on the result leave tags with its value. They stay on their point of the material at any deformation.
import { type BufferAttribute, type Mesh, Triangle, Vector3 } from 'three';
import { A } from '../../../app/state';
import type { Vec3 } from '../../../base/vec';
import type { StudyResults } from '../../../engine/fem/study/types';
import { toast } from '../../../ui/messages';
import { simGroup } from '../stage';
import { isKept } from './draw';

let armed: AbortController | null = null;

export const isProbing = (): boolean => !!armed;

function materialPoint({ clientX, clientY }: PointerEvent, results: StudyResults): Vec3 | undefined {
  A.viewer.setRay(clientX, clientY);
  const hits = A.viewer.raycaster.intersectObjects(
    simGroup.children.filter(({ userData }) => userData.probed),
    false,
  );
  return hits
    .map(({ object, face, barycoord }) => {
      const position = (object as Mesh).geometry.getAttribute('position') as BufferAttribute;
      return Triangle.getInterpolatedAttribute(
        position,
        face!.a,
        face!.b,
        face!.c,
        barycoord!,
        new Vector3(),
      ).toArray();
    })
    .find(point => isKept(results, point));
}

export function stopProbing(): void {
  if (!armed) return;
  armed.abort();
  armed = null;
  delete A.viewer.container.dataset.probing;
}

export function probeOff(): void {
  stopProbing();
  toast('Probe off');
}

export function startProbing(results: StudyResults, redraw: () => void): void {
  const { container, renderer } = A.viewer;
  armed = new AbortController();
  container.dataset.probing = '';
  const press = (event: PointerEvent) => {
    if (event.target !== renderer.domElement || A.viewer.navOverride) return;
    const p = event.button === 0 && materialPoint(event, results);
    if (!p && event.button !== 2) return;
    event.stopPropagation();
    if (!p) return probeOff();
    results.probes = [...(results.probes ?? []), { p }];
    redraw();
  };
  container.addEventListener('pointerdown', press, { capture: true, signal: armed.signal });
  toast(
    'Click the result to place probes. Right-click or run Probe again to stop; Clear Probes removes them.',
  );
}
