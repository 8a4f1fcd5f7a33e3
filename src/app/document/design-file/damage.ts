// A design is checked once, where it enters. A timeline that cannot be told apart is refused; anything
// else that is malformed is left out, and the user is told what.
import { isCanvas } from '../../insert/canvas-record';
import {
  type Check,
  either,
  having,
  isKey,
  isNumber,
  isPoint,
  isRecord,
  isText,
  kindOf,
  listOf,
  maybe,
  oneOf,
  recordOf,
} from '../../../base/checks';
import { BAD, type Fields, is, list, mapOf, or, type Reader, record, Sieve } from '../../../base/sieve';
import { counted } from '../../../base/words';
import { DamagedFile } from './losses';
import { refuseOther } from './other-files';
import { isFingerprint } from '../../../engine/kernel/picks/noted/check';
import { isConstraint, isEntity } from '../../../engine/sketchcore/checks';

const NOT_OPENED =
  'Nothing of it was opened, and the design in the window is as it was. An earlier state may be under File › Recover Documents, or beside the file as one of its versions.';

/** The record that a design file holds. Throws a sentence for the user. */
export function readText(text: string, path: string | null): any {
  try {
    return JSON.parse(text.replace(/^\uFEFF/, '')); // some text editors leave a mark there
  } catch (cause) {
    refuseOther(path);
    throw new DamagedFile(`This design file is damaged: ${damageOf(text)}. ${NOT_OPENED}`, { cause });
  }
}

function damageOf(text: string): string {
  if (!text.trim()) return 'it is empty';
  if (!/^\s*\{/.test(text)) return 'it does not begin as a design does';
  return text.trimEnd().endsWith('}')
    ? 'its text cannot be read'
    : `it breaks off after ${counted(text.length, 'character')}, and the rest is lost`;
}

const each = (check: Check) => list(is(check));
const byKey = (check: Check) => mapOf(is(check));

const [text, number] = [maybe(isText), maybe(isNumber)];
const point = isPoint(3);
const isLook = having({
  color: maybe(either(isText, isNumber)),
  metalness: number,
  roughness: number,
  opacity: number,
  tex: text,
  appearance: text,
  material: text,
  like: text,
  texMap: maybe(isRecord),
});
const groups = or(each(having({ id: isText, name: isText, items: listOf(isText) })), () => []);
const isCell = either(isText, isNumber, oneOf(true, false, null));
const isConfig = having({
  items: listOf(
    having({
      key: isKey,
      kind: oneOf('param', 'suppress', 'appearance', 'visible'),
      ref: isKey,
      label: isText,
    }),
  ),
  rows: listOf(having({ name: isText, values: recordOf(isCell) })),
  active: number,
  sel: number,
  rules: maybe(listOf(having({ ifKey: text, op: isText, val: isText, thenKey: text, thenVal: isText }))),
});
const isKept = either(
  having({ kind: oneOf('face', 'point'), point }),
  having({ kind: oneOf('edge'), mid: point }),
  having({ kind: oneOf('body', 'curve', 'profile', 'plane', 'axis', 'cpoint', 'bendref') }),
);

/** By key of the file: what a person calls it, and how it is read. Workspaces check their own parts. */
const PARTS: Record<string, [string, Reader]> = {
  rev: ['revision', is(having({ id: text, n: number, by: text }))],
  name: ['name', is(isText)],
  comments: ['comments', is(isText)],
  looks: ['appearances', byKey(isLook)],
  names: ['names of bodies', byKey(isText)],
  params: ['parameters', byKey(having({ expr: either(isText, isNumber), unit: text, comment: text }))],
  namedViews: ['named views', each(having({ name: isText, pos: point, target: point, up: point }))],
  skView: ['display of sketches', byKey(listOf(isText))],
  selSets: ['selection sets', each(having({ name: isText, items: listOf(isKept) }))],
  tlGroups: ['timeline groups', byKey(having({ name: isText }))],
  brGroups: ['browser groups', record({ bodies: groups, sketches: groups })],
  detail: ['detail of bodies', byKey(oneOf('low', 'medium', 'high'))],
  plasticRules: ['plastic rules', is(having({ process: text, nominal: number, min: number, draft: number }))],
  customMats: ['materials', byKey(isNumber)],
  units: ['units', is(oneOf('mm', 'cm', 'm', 'in', 'ft'))],
  massUnit: ['units', is(oneOf('g', 'kg', 'oz', 'lb'))],
  designType: ['design type', is(oneOf('hybrid', 'part', 'assembly'))],
  canvases: ['canvases', each(isCanvas)],
  flatPatterns: [
    'flat patterns',
    each(having({ name: text, face: maybe(having({ p: point, n: maybe(point) })) })),
  ],
  smRules: [
    'sheet metal rules',
    byKey(having({ thickness: number, radius: number, k: number, gap: number })),
  ],
  smActive: ['sheet metal rules', is(isText)],
  config: ['configurations', is(isConfig)],
  scene: ['scene', is(isRecord)],
  motionLinks: ['motion links', each(isRecord)],
  motionStudy: ['motion study', is(isRecord)],
  costRates: ['cost rates', is(isRecord)],
  routeSlack: ['route slack', is(isNumber)],
  drawings: ['drawings', each(isRecord)],
  panels: ['panels', each(isRecord)],
};

const isAreaShape = listOf(
  listOf(
    having({ word: isText, pts: listOf(isPoint(2)), round: maybe(isPoint(2)), circle: maybe(isPoint(4)) }),
  ),
);
const isAround = {
  loop: listOf(isText),
  holes: listOf(isText),
  spans: maybe(recordOf(listOf(isPoint(2)))),
};
const isAreaName = {
  ...isAround,
  picked: maybe(having({ pt: isPoint(2), drawn: listOf(isEntity) })),
  shape: maybe(isAreaShape),
  beside: maybe(listOf(isPoint(2))),
  away: maybe(recordOf(isPoint(4))),
  across: maybe(listOf(isText)),
  around: maybe(listOf(isText)),
  part: maybe(having({ ...isAround, shape: isAreaShape, box: isPoint(4), pieces: number })),
};
const isKnownAreas = having({
  used: listOf(having({ pt: maybe(isPoint(2)), area: number, around: listOf(isText) })),
  names: maybe(listOf(having({ ...isAreaName, was: maybe(having(isAreaName)) }))),
  curves: listOf(isText),
  others: maybe(listOf(isText)),
  nests: maybe(listOf(nest => Array.isArray(nest) && isNumber(nest[0]) && nest.slice(1).every(isText))),
});

const isKnownText = having({
  id: isText,
  name: isText,
  box: isPoint(4),
  letters: listOf(letter => Array.isArray(letter) && isText(letter[0]) && listOf(isNumber)(letter[1])),
});

/** What the window reads of any feature. The fields of its type are its case's to refuse. */
const FEATURE: Fields = {
  name: is(isText),
  group: is(isKey),
  exprs: byKey(isText),
  refs: byKey(isFingerprint),
  targets: each(isText),
  areas: is(listOf(maybe(isKnownAreas))),
  pieceNames: is(listOf(listOf(isText))),
  firstPieces: is(isNumber),
  followed: byKey(listOf(isText)),
  ways: byKey(listOf(isText)),
  sheetsAtFirst: byKey(isNumber),
  piecePlaces: is(
    listOf(having({ box: isPoint(6), size: isNumber, side: maybe(isText), isGone: maybe(oneOf(true)) })),
  ),
};
const TYPES: Record<string, Fields> = {
  sketch: {
    ...FEATURE,
    entities: each(isEntity),
    constraints: each(isConstraint),
    drawn: is(
      having({
        places: recordOf(listOf(isNumber)),
        sizes: recordOf(isNumber),
        made: maybe(having({ ties: isNumber, digest: isText })),
      }),
    ),
    texts: is(listOf(isKnownText)),
  },
  // Places, where other features name bodies.
  dupjoints: { ...FEATURE, targets: each(isRecord) },
};

/** True when something of the field had to be left out. */
function sift(found: Record<string, any>, key: string, read: Reader): boolean {
  if (found[key] == null) return false;
  const sieve = new Sieve();
  const sound = read(found[key], sieve);
  if (sieve.passes(sound !== BAD)) found[key] = sound;
  else delete found[key];
  return sieve.dropped > 0;
}

const isPlain = (value: unknown) => typeof value !== 'object';

/** Whether a part, having read `found`, holds a value of another kind somewhere: that of a new design. */
export function isReplaced(found: any, now: any): boolean {
  if (found == null || found === '' || now == null) return false;
  // A number that was written as a text is no loss.
  if (isPlain(found) && isPlain(now))
    return typeof found !== typeof now && Number(found) !== Number(now) && String(found) !== String(now);
  if (kindOf(found) !== kindOf(now)) return true;
  if (Array.isArray(found) && found.length !== now.length) return false;
  return Object.keys(found).some(key => Object.hasOwn(now, key) && isReplaced(found[key], now[key]));
}

export const partName = (key: string): string | undefined =>
  Object.hasOwn(PARTS, key) ? PARTS[key][0] : undefined;

/** Takes what is malformed out of `doc`, and answers the names of the parts that lost something. */
export function siftDesign(doc: Record<string, any>): string[] {
  const features = doc.features ?? [];
  if (!listOf(having({ id: isKey, type: isText }))(features))
    throw new DamagedFile(`This design file is damaged: its timeline cannot be read. ${NOT_OPENED}`);
  if (new Set(features.map((f: { id: string }) => f.id)).size < features.length)
    throw new DamagedFile(`This design file is damaged: two of its features have the same id. ${NOT_OPENED}`);

  const damaged = new Set<string>(doc.features ? [] : ['timeline']);
  for (const f of features) {
    for (const [key, read] of Object.entries(Object.hasOwn(TYPES, f.type) ? TYPES[f.type] : FEATURE))
      if (sift(f, key, read)) damaged.add(key === 'name' ? 'names of features' : (f.name ?? f.type));
    if (f.type === 'sketch') f.entities ??= [];
  }
  for (const [key, [name, read]] of Object.entries(PARTS)) if (sift(doc, key, read)) damaged.add(name);
  return [...damaged];
}
