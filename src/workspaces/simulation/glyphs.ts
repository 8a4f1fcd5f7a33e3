// The setup on the model: held faces in blue, loaded faces in red with their arrows, and gravity.
import { ArrowHelper, Box3, Vector3 } from 'three';
import { clearGroup } from '../../app/display/groups';
import { A } from '../../app/state';
import { len, type Vec3 } from '../../base/vec';
import { someFacets } from '../../engine/fem/study/faces';
import { gravityDir, inOneWay, loadVector } from '../../engine/fem/study/prepare';
import { active, type SimulationStudy, type StudyFace } from '../../engine/fem/study/types';
import { type FacePick, faceTris, foundFaces } from './faces';
import { simGlyphs } from './stage';

type Faces = (StudyFace | FacePick)[];
type Aimed = Parameters<typeof loadVector>[0] & { faces: Faces; mag: number; type: string };

/** Length as a share of the model's size; the head's length and width as shares of that. */
const LOAD = { colour: '#e84a4a', length: 0.18, head: 0.4, width: 0.22 };
const PREVIEW = { colour: '#ff8a3d', length: 0.14, head: 0.35, width: 0.18 };
const GRAVITY = { colour: '#f0b24a', length: 0.2, head: 0.3, width: 0.15 };

function modelBox() {
  const box = new Box3();
  for (const { mesh, visible } of A.viewer.bodies) if (visible) box.expandByObject(mesh);
  return { box, size: Math.max(...box.getSize(new Vector3()).toArray()) || 10 };
}

function arrow(from: Vector3, along: Vec3, length: number, { colour, head, width }: typeof LOAD): void {
  simGlyphs.add(
    new ArrowHelper(new Vector3(...along).normalize(), from, length, colour, head * length, width * length),
  );
}

function tint(faces: Faces, colour: string, opacity: number): void {
  for (const { body, group } of foundFaces(faces))
    if (body.visible) simGlyphs.add(A.viewer.faceOverlay(body, group, colour, opacity));
}

export const drawHeld = (faces: Faces): void => tint(faces, '#2f8fe0', 0.55);

/** A gate is the one point that was picked, not its whole face. */
function spotsOf({ type, faces }: Aimed): { centre: Vec3; normal: Vec3 }[] {
  if (type !== 'gate') return someFacets(faceTris(faces), 14);
  return faces.flatMap(face =>
    someFacets(faceTris([face]), 1).map(({ normal }) => ({
      centre: face.point,
      normal: face.normal ?? normal,
    })),
  );
}

export function drawArrows(load: Aimed, style = PREVIEW): void {
  const length = style.length * modelBox().size;
  const aimed = inOneWay({ ...load, tris: faceTris(load.faces) });
  for (const { centre, normal } of spotsOf(load)) {
    const along = new Vector3(...loadVector(aimed, normal)).multiplyScalar(
      load.mag < 0 && load.type !== 'temp' ? -1 : 1,
    );
    if (!len(along.toArray())) continue;
    // An arrow that pulls begins at the face: ending there, it would lie inside the part.
    const pulls = along.dot(new Vector3(...normal)) > 0.01;
    arrow(new Vector3(...centre).addScaledVector(along, pulls ? 0 : -length), along.toArray(), length, style);
  }
}

export const clearGlyphs = (): void => clearGroup(simGlyphs);

export function drawGlyphs({ constraints, loads, gravity }: SimulationStudy): void {
  for (const { faces } of active(constraints)) drawHeld(faces);
  for (const load of active(loads)) {
    tint(load.faces, LOAD.colour, 0.25);
    drawArrows(load, LOAD);
  }
  if (!gravity.on) return;
  const { box, size } = modelBox();
  const length = GRAVITY.length * size;
  if (!box.isEmpty())
    arrow(
      box.getCenter(new Vector3()).setZ(box.max.z + 1.2 * length),
      gravityDir(gravity.dir),
      length,
      GRAVITY,
    );
}
