// Sketches and flat faces as drawings for machines that cut sheets.
import { cross, norm, type Vec3 } from '../../base/vec';
import { safeName } from '../../base/file-names';
import { normalAt } from '../../engine/kernel/occt';
import { toast } from '../../ui/messages';
import { displayedBody } from '../display/displayed-body';
import { orSay } from '../document/say';
import { exportFile } from '../document/write';
import type { SelectionItem } from '../selection/types';
import { A } from '../state';
import { saveDxfAsDwg } from './dwg';
import { exportDXF, exportFaceDXF } from './dxf';

const save = (name: string, data: string, said: string, asDwg: boolean) =>
  asDwg ? saveDxfAsDwg(safeName(name), data) : exportFile({ name: `${safeName(name)}.dxf`, data, said });

export async function saveSketchDXF(id: string, asDwg = false): Promise<void> {
  const feature = A.result.sketches[id]?.feature;
  const write = async () =>
    feature && save(feature.name || 'Sketch', exportDXF(feature), 'Exported DXF', asDwg);
  await orSay(write());
}

export async function saveFaceDXF(
  item: Extract<SelectionItem, { kind: 'face' }>,
  asDwg = false,
): Promise<void> {
  const body = displayedBody(item.body);
  const face = body && item.faceId !== null && body.faces.get(item.faceId);
  if (!face) return toast('Pick a face first', 'err');
  if (!item.planar) return toast('Save As DXF works on flat faces', 'err');
  const write = async () => {
    const n = normalAt(face, item.point);
    const up: Vec3 = Math.abs(n[2]) < 0.9 ? [0, 0, 1] : [1, 0, 0];
    const text = exportFaceDXF(face, item.point, norm(cross(up, n)), n);
    const name = (body.name || 'Face').replace(/[^\w-]+/g, '_');
    await save(`${name}_face`, text, 'Saved the face as DXF', asDwg);
  };
  await orSay(write(), 'Could not export the face: ');
}
