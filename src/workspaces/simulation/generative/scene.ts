// A generative study on the model: bodies in the colours of their roles, and the design space or an outcome.
import {
  Box3,
  Box3Helper,
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Mesh,
  MeshStandardMaterial,
} from 'three';
import { displayBodies, lookChanges } from '../../../app/display/bodies';
import { A } from '../../../app/state';
import type { GenerativeSettings } from '../../../engine/generative';
import type { TriMesh } from '../../../engine/meshops';
import { trustNormals } from '../../../viewer';
import { simGlyphs, simGroup } from '../stage';
import { afterScene } from '../view';
import { genIso, genOutcome } from './outcomes';
import { drawPanel } from './panel';
import { genOf, shownGenStudy } from './study';

const [PRESERVE, OBSTACLE, OTHER] = [
  { color: '#3fae5a' },
  { color: '#d2453a', opacity: 0.45 },
  { opacity: 0.25 },
];

type Roles = Pick<GenerativeSettings, 'preserve' | 'obstacles'>;
/** What the bodies on the screen are tinted for. */
let tinted: Roles | null = null;

lookChanges.push(key => {
  if (!tinted) return undefined;
  return tinted.preserve.includes(key) ? PRESERVE : tinted.obstacles.includes(key) ? OBSTACLE : OTHER;
});

function drawSpace({ preserve, margin }: GenerativeSettings): void {
  const box = new Box3();
  for (const { key, mesh } of A.viewer.bodies) if (preserve.includes(key)) box.expandByObject(mesh);
  if (box.isEmpty()) return;
  const outline = new Box3Helper(box.expandByScalar(margin), '#2f8fff');
  Object.assign(outline.material, { transparent: true, opacity: 0.7, depthTest: false });
  outline.renderOrder = 15;
  simGlyphs.add(outline);
}

function finishOf(material: string) {
  if (/steel|alum|titan|brass|copper|iron/i.test(material))
    return { color: '#a9b0b8', metalness: 0.6, roughness: 0.4 };
  return { color: /nylon/i.test(material) ? '#e8e2d0' : '#3d7fd6', metalness: 0.05, roughness: 0.7 };
}

function drawOutcome({ pos, idx }: TriMesh, material: string, { preserve }: Roles): void {
  const geometry = new BufferGeometry()
    .setAttribute('position', new BufferAttribute(Float32Array.from(pos), 3))
    .setIndex(new BufferAttribute(idx, 1));
  geometry.computeVertexNormals();
  // Where it lies in a face of a preserve body, that face is seen.
  const behind = { polygonOffset: true, polygonOffsetFactor: 2, polygonOffsetUnits: 4 };
  const look = new MeshStandardMaterial({ ...finishOf(material), ...behind, side: DoubleSide });
  look.onBeforeCompile = trustNormals;
  simGroup.add(new Mesh(geometry, look));
  for (const { key, mesh, lines } of A.viewer.bodies)
    if (!preserve.includes(key)) mesh.visible = lines.visible = false;
}

afterScene.push(() => {
  const study = shownGenStudy();
  const gen = study && genOf(study);
  const roles = gen ? { preserve: gen.preserve, obstacles: gen.obstacles } : null;
  if (JSON.stringify(roles) !== JSON.stringify(tinted)) {
    tinted = roles;
    displayBodies();
    // That has drawn the scene again.
    if (study) return;
  }
  const results = A.sim.showing ? study?.results : null;
  const outcome = results && genOutcome(results);
  if (outcome) drawOutcome(genIso(results, outcome), outcome.material, gen!);
  else if (gen && !results) drawSpace(gen);
  drawPanel(results && gen && { results, gen });
  A.viewer.requestRender();
});
