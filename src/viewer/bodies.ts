// The displayed bodies. Their triangles lie in their true place; only a body that is being dragged carries the
// move as a placement of its mesh.
import {
  BufferAttribute,
  BufferGeometry,
  CatmullRomCurve3,
  Color,
  DoubleSide,
  Group,
  Line,
  LineBasicMaterial,
  LineSegments,
  type Material,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type Object3D,
  ShaderChunk,
  TubeGeometry,
} from 'three';
import { acceleratedRaycast } from 'three-mesh-bvh';
import type { FaceGroup } from '../engine/kernel/types';
import { dress, type Shaded } from './analysis/shading';
import { addFinish } from './render/finishes';
import type { GeometryStore } from './geometry';
import { matrixOf } from './matrix';
import type { GroundGrid } from './grid/index';
import type { ViewPane } from './panes';
import { applyRenderLook, mirrorRoom, type Studio, updateRenderScene } from './render/look';
import { capFor } from './section';
import { texturize } from './render/textures';
import { applyVS } from './styles';
import type { BodyDisplayInput, DisplayedBody, DisplayedEdge } from './types';

interface Stage extends Studio, Shaded {
  bodies: DisplayedBody[];
  readonly bodyGroup: Group;
  readonly geometries: GeometryStore;
  readonly groundGrid: GroundGrid;
  panes: ViewPane[] | null;
  fitPane(pane: ViewPane): void;
}

/** Freed one rebuild late: until then the new materials have taken over their shaders. */
let retired: Material[] = [];

export function setBodies(v: Stage, list: BodyDisplayInput[]): void {
  v.groundGrid.dirty = true;
  if (v.panes) queueMicrotask(() => refitPanes(v));
  for (const material of retired) material.dispose();
  retired = v.bodies.flatMap(({ _mat, lines, _cap }) => [_mat, lines.material, _cap?.material ?? []].flat());
  v.bodyGroup.clear();
  v.bodies = [];
  for (const input of list) addBody(v, input);
  v.geometries.prune();
  if (v.renderCfg) updateRenderScene(v);
  v.requestRender();
}

/** Side views follow the model until the user zooms or pans them. */
function refitPanes(v: Stage): void {
  for (const pane of v.panes ?? []) if (!pane.moved) v.fitPane(pane);
}

function addBody(v: Stage, b: BodyDisplayInput): void {
  const { faces, lines: edges, meshy } = v.geometries.geometryOf(b);
  const material = bodyMaterial(v, b);
  const mesh = new Mesh<BufferGeometry, Material>(faces, material);
  mesh.raycast = acceleratedRaycast;
  const lines = new LineSegments(edges, edgeMaterial(v));
  lines.renderOrder = 1; // after see-through faces, and after faces that only hide
  mesh.visible = lines.visible = b.visible !== false;
  if (b.xf && b.xfLive) {
    for (const object of [mesh, lines]) {
      object.matrixAutoUpdate = false;
      object.matrix.copy(matrixOf(b.xf));
    }
  }
  v.bodyGroup.add(mesh, lines);
  mesh.updateWorldMatrix(true, false);
  lines.updateWorldMatrix(false, false);
  if (v.clipPlanes.length) material.clippingPlanes = lines.material.clippingPlanes = v.clipPlanes;

  const body: DisplayedBody = {
    key: b.key,
    name: b.name,
    mesh,
    lines,
    edges: v.geometries.edgesOf(b, meshy),
    xfM: b.xf && b.xfLive ? b.xf : null,
    meshy,
    faceGroups: b.meshData.faceGroups,
    faces: b.faces,
    shape: b.shape,
    visible: b.visible !== false,
    ghost: b.ghost,
    look: b.look,
    surface: b.surface,
    comp: b.comp,
    _mat: material,
  };
  dress(v, body);
  applyVS(v, body);
  v.bodies.push(body);
  if (v.clipPlanes.length) capFor(v, body);
  if (v.renderCfg) applyRenderLook(v, body);
}

function bodyMaterial(v: Stage, { look, ghost }: BodyDisplayInput): MeshStandardMaterial {
  const opacity = ghost ? 0.35 : (look?.opacity ?? 1);
  const material = new MeshStandardMaterial({
    color: new Color(look?.color ?? v.T.body),
    metalness: look?.metalness ?? 0.05,
    roughness: look?.roughness ?? 0.75,
    polygonOffset: true,
    polygonOffsetFactor: 1,
    polygonOffsetUnits: 1,
    side: DoubleSide,
    transparent: !!ghost || opacity < 1,
    opacity,
  });
  material.onBeforeCompile = shader => {
    trustNormals(shader);
    addFinish(shader);
  };
  if (!v.renderCfg) mirrorRoom(material);
  if (look?.tex) texturize(material, look.tex, look.texMap);
  return material;
}

/** A thin triangle may count as seen from behind once its corners are rounded to pixels, and would show as dark
 *  dots. Where the normal faces the viewer, so does the triangle. */
export function trustNormals(shader: { fragmentShader: string }): void {
  const lines = ShaderChunk.normal_fragment_begin.replace(
    'normal *= faceDirection;',
    'normal *= dot(normal, vViewPosition) > 0.0 ? 1.0 : faceDirection;',
  );
  shader.fragmentShader = shader.fragmentShader.replace('#include <normal_fragment_begin>', lines);
}

function edgeMaterial(v: Stage): LineBasicMaterial {
  const material = new LineBasicMaterial({
    color: v.T.edge,
    vertexColors: true,
    transparent: true,
    depthWrite: false,
  });
  material.onBeforeCompile = trustDepth;
  return material;
}

/** Without a graphics card, a line shorter than a pixel gets any depth, and shows through the walls before it. */
function trustDepth(shader: { vertexShader: string; fragmentShader: string }): void {
  const passed = 'varying vec2 vDepth;\n';
  shader.vertexShader = passed + shader.vertexShader.replace(/}\s*$/, 'vDepth = gl_Position.zw;\n}');
  shader.fragmentShader =
    passed +
    shader.fragmentShader.replace(
      'void main() {',
      'void main() {\ngl_FragDepth = 0.5 * vDepth.x / vDepth.y + 0.5;',
    );
}

// ------------------------------------------------------------------ highlights

/** A highlight of a dragged body moves with it. */
function follow(overlay: Object3D, body: DisplayedBody): void {
  if (body.mesh.matrixAutoUpdate) return;
  overlay.matrixAutoUpdate = false;
  overlay.matrix.copy(body.mesh.matrix);
}

/** Shares the body's points: whoever frees it detaches the attributes first (`srcAttrs`). */
export function faceOverlay(body: DisplayedBody, group: FaceGroup, colour: string | number, opacity = 0.6) {
  const source = body.mesh.geometry;
  const g = new BufferGeometry();
  g.setAttribute('position', source.getAttribute('position'));
  g.setAttribute('normal', source.getAttribute('normal'));
  const index = group.region
    ? new Uint32Array(group.region.idx)
    : (source.index!.array as Uint32Array).slice(group.start, group.start + group.count);
  g.setIndex(new BufferAttribute(index, 1));
  const material = new MeshBasicMaterial({
    color: colour,
    transparent: true,
    opacity,
    polygonOffset: true,
    polygonOffsetFactor: -2,
    polygonOffsetUnits: -2,
    depthWrite: false,
    side: DoubleSide,
  });
  // A face that a section has cut away must not hide the cut; the section may change while it is shown.
  Object.defineProperty(material, 'clippingPlanes', { get: () => body._mat.clippingPlanes });
  const mesh = new Mesh(g, material);
  mesh.userData.srcAttrs = true;
  follow(mesh, body);
  return mesh;
}

/** Counts as transparent, since that is drawn last: after the edge lines. */
const ON_TOP = { depthTest: false, transparent: true };

/** Shows through faces, with the same thickness on the screen at every zoom. */
export function edgeOverlay(
  v: { pixelSize(): number },
  { away }: Pick<DisplayedBody, 'away'>,
  edge: Pick<DisplayedEdge, 'pts'>,
  colour: string | number,
): Group {
  const group = new Group();
  if (away) group.applyMatrix4(matrixOf(away));
  const line = new Line(
    new BufferGeometry().setFromPoints(edge.pts),
    new LineBasicMaterial({ color: colour, linewidth: 2, ...ON_TOP }),
  );
  line.renderOrder = 10;
  group.add(line);
  if (edge.pts.length < 2) return group;
  const curve = new CatmullRomCurve3(edge.pts, false, 'catmullrom', 0);
  const steps = Math.max(2, 2 * edge.pts.length);
  const tube = new Mesh(
    new TubeGeometry(curve, steps, 1.6 * v.pixelSize(), 6, false),
    new MeshBasicMaterial({ color: colour, ...ON_TOP }),
  );
  tube.renderOrder = 11;
  return group.add(tube);
}

/** Marks a body by its edges alone, so that its colour can be judged. */
export function bodyOutline(body: DisplayedBody, colour: string | number) {
  const lines = new LineSegments(
    body.lines.geometry,
    new LineBasicMaterial({ color: colour, transparent: true }),
  );
  lines.renderOrder = 2;
  lines.userData.sharedGeo = true;
  follow(lines, body);
  return lines;
}

/** Uses the body's own geometry, which must not be freed with it (`sharedGeo`). */
export function bodyOverlay(body: DisplayedBody, colour: string | number) {
  const material = new MeshBasicMaterial({
    color: colour,
    transparent: true,
    opacity: 0.35,
    polygonOffset: true,
    polygonOffsetFactor: -1,
    polygonOffsetUnits: -1,
    depthWrite: false, // the body's edges stay in sight
  });
  const mesh = new Mesh(body.mesh.geometry, material);
  mesh.userData.sharedGeo = true;
  follow(mesh, body);
  return mesh;
}
