// Triangles coloured by a field. The colour is looked up for each pixel, and the deformation is uploaded once
// as a morph target, so that a frame of the animation changes one number.
import {
  BufferAttribute,
  BufferGeometry,
  DataTexture,
  DoubleSide,
  LinearFilter,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  SRGBColorSpace,
} from 'three';
import { type ColourScale, rainbow } from '../../../engine/fem/study/fields';
import { trustNormals } from '../../../viewer';

const TEXELS = 257;
/** Of what the mesh has lost. */
const NO_VALUE = [0.5, 0.5, 0.5];

const rows = [(i: number) => rainbow(i / (TEXELS - 1)), () => NO_VALUE];
const ramp = new DataTexture(
  Uint8Array.from(
    rows.flatMap(row => Array.from({ length: TEXELS }, (_, i) => [...row(i), 1]).flat()),
    channel => Math.round(255 * channel),
  ),
  TEXELS,
  2,
);
Object.assign(ramp, {
  colorSpace: SRGBColorSpace,
  magFilter: LinearFilter,
  minFilter: LinearFilter,
  needsUpdate: true,
});

/** `moves` are the displacements as they are drawn in full. */
export function movable(positions: Float32Array, moves: Float32Array | null): BufferGeometry {
  const geometry = new BufferGeometry().setAttribute('position', new BufferAttribute(positions, 3));
  geometry.morphTargetsRelative = true;
  if (moves) geometry.morphAttributes.position = [new BufferAttribute(moves, 3)];
  return geometry;
}

/** Part of the colour shines by itself: in the shade, too, it is to be found in the legend. */
const SHADED = {
  ...{ metalness: 0.05, roughness: 0.7, color: '#c8c8c8' },
  ...{ emissive: '#ffffff', emissiveMap: ramp, emissiveIntensity: 0.4 },
};

/** Lit where the geometry has normals. */
export function painted(geometry: BufferGeometry, values: Float32Array, scale: ColourScale) {
  const uv = new Float32Array(2 * values.length);
  values.forEach((value, i) => {
    const known = !Number.isNaN(value);
    uv[2 * i] = (0.5 + (known ? scale.at(value) : 0.5) * (TEXELS - 1)) / TEXELS;
    uv[2 * i + 1] = known ? 0.25 : 0.75;
  });
  geometry.setAttribute('uv', new BufferAttribute(uv, 2));
  const common = {
    map: ramp,
    side: DoubleSide,
    polygonOffset: true,
    polygonOffsetFactor: 1,
    polygonOffsetUnits: 1,
  };
  const material = geometry.hasAttribute('normal')
    ? new MeshStandardMaterial({ ...common, ...SHADED })
    : new MeshBasicMaterial(common);
  material.onBeforeCompile = trustNormals;
  const mesh = new Mesh(geometry, material);
  mesh.userData.probed = true;
  return mesh;
}
