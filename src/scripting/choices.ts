// What may stand for some parameters of operations. A text is understood as people write it; what fits no
// choice, or several, is refused with the choices.
import { APPEARANCES } from '../app/looks/appearances';
import { MATERIALS2 } from '../app/looks/materials';
import { PROCESSES } from '../engine/dfm/tables';
import { NAMES } from '../engine/fasteners/names';
import { sizesFor } from '../engine/fasteners/sizes';
import { MATERIALS } from '../engine/fem/materials';
import { PROFILES } from '../engine/weldments';
import type { Kit } from './kit';
import type { Given, Operation } from './table';

type Choices = readonly string[] | ((given: Given, kit: Kit) => readonly string[]);

const OPS = ['new', 'join', 'cut', 'intersect'];
const WIDTHS = ['edge', 'width', 'offset'];
const EDGES = ['all', 'top', 'bottom', 'vertical', 'horizontal', 'circular'];
const process = Object.keys(PROCESSES);
const materials: Choices = (_, { A }) => Object.keys({ ...MATERIALS2, ...MATERIALS, ...A.customMats });

/** By operation and parameter. */
const CHOICES: Record<string, Record<string, Choices>> = {
  fillet: { edges: EDGES },
  chamfer: { edges: EDGES },
  shell: { faces: ['top', 'bottom'] },
  coil: { section: ['circle', 'square', 'triangle'] },
  pipe: { section: ['circle', 'square'] },
  sweep: { orientation: ['perpendicular', 'parallel'] },
  pathPattern: { orientation: ['identical', 'path'] },
  geometricPattern: { shape: ['circle', 'hex', 'square'], layout: ['stagger', 'grid'] },
  combine: { op: ['join', 'cut', 'intersect'] },
  boundingSolid: { shape: ['box', 'cylinder'] },
  planeCut: { keep: ['positive', 'negative', 'both'] },
  flange: {
    position: ['inside', 'outside', 'adjacent', 'tangent'],
    datum: ['inner', 'outer'],
    width: WIDTHS,
  },
  hem: { type: ['closed', 'open'], width: WIDTHS },
  bend: { position: ['outside', 'inside', 'center'] },
  contourFlange: { direction: ['one', 'reverse', 'sym'] },
  structuralMember: {
    profile: Object.keys(PROFILES),
    size: ({ profile }) => PROFILES[profile].sizes.map(([name]) => name),
    corner: ['miter', 'butt1', 'butt2', 'none'],
  },
  route: { kind: ['wire', 'cable', 'conduit'] },
  insertPart: { type: [...NAMES.keys()], size: ({ type }) => sizesFor(type) },
  joint: { kind: ['rigid', 'revolute', 'slider', 'cylindrical', 'pinslot', 'planar', 'ball', 'path'] },
  constraint: { kind: ['align', 'angle', 'center', 'tangent', 'width'] },
  motionLink: { kind: ['ratio', 'gear', 'rack', 'screw', 'cam'], from: ['angle', 'dist'] },
  dfmCheck: { process },
  costEstimate: { process },
  appearance: { name: Object.keys(APPEARANCES) },
  material: { name: materials },
  simStudy: { material: materials, mesh: ['coarse', 'medium', 'fine'] },
  view: { name: ['iso', 'home', 'top', 'front', 'right', 'back', 'left', 'bottom', 'fit'] },
};

/** Without regard to case, blanks, the unit of a length, and the two ways to write aluminium. */
const formOf = (text: string): string =>
  text
    .toLowerCase()
    .replace(/aluminium/g, 'aluminum')
    .replace(/\s*(inch(es)?|in\b|[″”])/g, '"')
    .replace(/\s|mm\b/g, '')
    .replace(/[×*]/g, 'x');

function chosen(text: string, choices: readonly string[]): string | undefined {
  if (choices.includes(text)) return text;
  const form = formOf(text);
  const alike = choices.filter(choice => formOf(choice) === form);
  if (alike.length) return alike.length === 1 ? alike[0] : undefined;
  // "80" is enough for "80 x 45 x 6" where no other size begins so.
  const begins = choices.filter(
    choice => formOf(choice).startsWith(form) && !/^[\d.]/.test(formOf(choice).slice(form.length)),
  );
  return form && begins.length === 1 ? begins[0] : undefined;
}

/** Puts the choices that are meant in place of the texts that were given. */
export function settleChoices({ js, signature }: Operation, given: Given, kit: Kit): void {
  const own = CHOICES[js] ?? {};
  for (const { key, name } of [...signature.args, ...signature.options]) {
    const choices = own[key] ?? (key === 'op' ? OPS : undefined);
    const value = given[key];
    if (!choices || typeof value !== 'string' || value === '') continue;
    const all = typeof choices === 'function' ? choices(given, kit) : choices;
    const found = chosen(value, all);
    if (found === undefined)
      throw new Error(
        `${signature.name}: "${value}" is no ${name} — use ${all.map(one => `"${one}"`).join(', ')}`,
      );
    given[key] = found;
  }
}
