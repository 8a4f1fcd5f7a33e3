// What the render look adds to the shaders: shade in corners and under the part, brushed metal, and glass.
import {
  type Box3,
  Data3DTexture,
  LinearFilter,
  type MeshStandardMaterial,
  RGFormat,
  Vector3,
  type WebGLProgramParametersWithUniforms,
} from 'three';
import { occlusionGrid, REACH } from './occlusion';
import type { DisplayedBody } from '../types';

type Shader = WebGLProgramParametersWithUniforms;

const SHADE = {
  shadeGrid: { value: null as Data3DTexture | null },
  shadeOrigin: { value: new Vector3() },
  shadeSize: { value: new Vector3() },
  shadeCell: { value: 1 },
  shadeStrength: { value: 0 },
};
let shadedBodies = '';

/** Worked out again only when other bodies are shown. */
export function updateShade(bodies: DisplayedBody[]): void {
  const solids = bodies.filter(body => body.mesh.visible && !body.surface);
  const weightOf = ({ look }: DisplayedBody) => (look?.opacity ?? 1) ** 1.8;
  const now = solids.map(body => `${body.mesh.geometry.id} ${weightOf(body)}`).join();
  if (now === shadedBodies) return;
  shadedBodies = now;
  SHADE.shadeGrid.value?.dispose();
  SHADE.shadeGrid.value = null;
  if (!solids.length) return;
  const box = solids
    .map(({ mesh }) => mesh.geometry.boundingBox as Box3)
    .reduce((all, one) => all.clone().union(one));
  const blockers = solids.map(body => {
    const { attributes, index } = body.mesh.geometry;
    return { points: attributes.position.array, triangles: index!.array, weight: weightOf(body) };
  });
  const { origin, cell, size, data } = occlusionGrid(blockers, box.min.toArray(), box.max.toArray());
  const filters = { format: RGFormat, minFilter: LinearFilter, magFilter: LinearFilter, needsUpdate: true };
  SHADE.shadeGrid.value = Object.assign(new Data3DTexture(data, ...size), filters);
  SHADE.shadeOrigin.value.set(...origin);
  SHADE.shadeSize.value.set(...size).multiplyScalar(cell);
  SHADE.shadeCell.value = cell;
}

/** The shade belongs to the bodies in their true places: it goes while any is shown elsewhere. */
export function weighShade(bodies: DisplayedBody[]): void {
  SHADE.shadeStrength.value = bodies.some(body => body.away || body.xfM) ? 0 : 1;
}

const PLACE = 'varying vec3 vPlace, vFacing;';
const SHADE_AT = `
  ${PLACE}
  uniform highp sampler3D shadeGrid;
  uniform vec3 shadeOrigin, shadeSize;
  uniform float shadeCell, shadeStrength;
  vec2 around(vec3 p) { return texture(shadeGrid, (p - shadeOrigin) / shadeSize).rg * shadeStrength; }
  // Looks from far enough out for a flat face not to shade itself.
  float shadeAt(vec3 p, vec3 n) {
    return 1.1 * around(p + n * shadeCell * ${REACH[0] + 0.5}).r + 1.1 * around(p + n * shadeCell * ${REACH[1] * 0.8}).g;
  }`;

function insert(shader: Shader, place: string, head: string, after: Record<string, string>): void {
  Object.assign(shader.uniforms, SHADE);
  shader.vertexShader = `${PLACE}\n${shader.vertexShader}`.replace('#include <begin_vertex>', `$&\n${place}`);
  shader.fragmentShader = Object.entries(after).reduce(
    (text, [chunk, code]) => text.replace(`#include <${chunk}>`, `$&\n${code}\n`),
    `${head}\n${shader.fragmentShader}`,
  );
}

/** For the unseen ground: dark where the part stands on it. */
export function contactShadow(shader: Shader): void {
  insert(shader, 'vPlace = (modelMatrix * vec4(position, 1.0)).xyz;', SHADE_AT, {
    fog_fragment: `
      vec2 near = around(vPlace + vec3(0.0, 0.0, shadeCell));
      float contact = min(0.75, 0.9 * near.r + near.g) * step(0.01, opacity);
      gl_FragColor.a = 1.0 - (1.0 - gl_FragColor.a) * (1.0 - contact);`,
  });
}

const STREAKS = `
  float grain(vec2 p) {
    vec2 i = floor(p), f = smoothstep(0.0, 1.0, fract(p));
    vec4 n = fract(sin(mod(vec4(0.0, 1.0, 57.0, 58.0) + i.x + 57.0 * i.y, 997.0)) * 437.585);
    return mix(mix(n.x, n.y, f.x), mix(n.z, n.w, f.x), f.y) - 0.5;
  }
  // Along x on level faces, round the part on upright ones. Lines finer than a pixel fade out.
  float streaks() {
    vec2 p = (abs(normalize(vFacing).z) > 0.7 ? vPlace.xy : vec2(vPlace.x + vPlace.y, vPlace.z)) / shadeCell;
    float pixel = fwidth(p.y);
    return grain(p * vec2(0.12, 14.0)) * (1.0 - smoothstep(0.5, 1.2, 14.0 * pixel))
      + 0.5 * grain(p * vec2(0.05, 4.3)) * (1.0 - smoothstep(0.5, 1.2, 4.3 * pixel));
  }`;

const METAL = `
  #ifdef METAL
    float brushed = streaks() * smoothstep(0.3, 0.45, roughnessFactor);
    metalnessFactor = 0.5 + 0.5 * sqrt(metalnessFactor);
    roughnessFactor *= 0.62 + 0.16 * brushed;
    diffuseColor.rgb *= 1.25 + 0.24 * brushed;
  #endif`;

const CORNERS = `
  float lit = max(0.3, 1.0 - shadeAt(vPlace, normalize(vFacing)));
  reflectedLight.indirectDiffuse *= lit;
  reflectedLight.indirectSpecular *= lit;`;

/** Seen straight on, glass hardly shows; the more slanting, the more it mirrors and bends its surroundings. */
const GLASS = `
  #if defined(GLASS) && defined(USE_ENVMAP)
    float slant = 1.0 - saturate(dot(normal, geometryViewDir));
    vec3 bent = reflect(refract(-geometryViewDir, normal, 0.66), normalize(cross(normal, vec3(0.0, 1.0, 0.2)) + 0.3 * normal));
    vec3 through = getIBLRadiance(geometryViewDir, normalize(bent + geometryViewDir), 0.08) * diffuseColor.rgb * diffuseColor.rgb;
    vec3 mirrored = getIBLRadiance(geometryViewDir, normal, roughnessFactor);
    float rim = pow(slant, 2.5);
    float shine = 0.07 + 0.4 * rim;
    float body = diffuseColor.a * (0.45 + 2.8 * rim);
    gl_FragColor.a = min(0.95, body + shine);
    gl_FragColor.rgb = (through * body * (0.5 - 0.3 * rim) + mirrored * shine + reflectedLight.directSpecular) / gl_FragColor.a;
  #endif`;

/** Changes nothing unless `chooseFinish` has given the material one. */
export function addFinish(shader: Shader): void {
  if (!shader.defines?.FINISH) return;
  insert(shader, 'vPlace = position; vFacing = normal;', SHADE_AT + STREAKS, {
    metalnessmap_fragment: METAL,
    aomap_fragment: CORNERS,
    opaque_fragment: GLASS,
  });
}

export function chooseFinish(material: MeshStandardMaterial, { look }: DisplayedBody, on: boolean): void {
  const metal = material.metalness >= 0.5;
  const glass = !metal && (look?.opacity ?? 1) < 1 && material.roughness <= 0.2;
  material.defines = { STANDARD: '', ...(on && { FINISH: 1, METAL: metal, GLASS: glass }) };
}
