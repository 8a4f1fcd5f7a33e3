// A design is checked once, where it enters. A timeline that cannot be told apart is refused; anything
// else that is malformed is left out, and the user is told what.
import { isCanvas } from '../insert/canvas-record';
import {
  type Check,
  either,
  having,
  isKey,
  isNumber,
  isPoint,
  isRecord,
  isText,
  listOf,
  maybe,
  oneOf,
  recordOf,
} from '../../base/checks';
import { counted } from '../../base/words';
import { DamagedFile } from './losses';
import { isConstraint, isEntity } from '../../engine/sketchcore/checks';

const NOT_OPENED =
  'Nothing of it was opened, and the design in the window is as it was. An earlier state may be under File › Recover Documents, or beside the file as one of its versions.';

/** The record that a design file holds. Throws a sentence for the user. */
export function readText(text: string): any {
  try {
    return JSON.parse(text);
  } catch (cause) {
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

/** Gives the sound part of a value; `lost` is called when that is not all of it. */
type Sift = (value: any, lost: () => void) => unknown;

const whole =
  (check: Check): Sift =>
  (value, lost) =>
    check(value) ? value : void lost();

function kept<T>(all: T[], check: (item: T) => boolean, lost: () => void): T[] {
  const sound = all.filter(check);
  if (sound.length < all.length) lost();
  return sound;
}

const items =
  (check: Check): Sift =>
  (value, lost) =>
    Array.isArray(value) ? kept(value, check, lost) : void lost();

const entries =
  (check: Check): Sift =>
  (value, lost) =>
    isRecord(value)
      ? Object.fromEntries(
          kept(Object.entries(value), ([key, item]) => key !== '__proto__' && check(item), lost),
        )
      : void lost();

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
  texMap: maybe(isRecord),
});
const groups = items(having({ id: isText, name: isText, items: listOf(isText) }));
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

/** By key of the file: what a person calls it, and how it is sifted. Workspaces check their own parts. */
const PARTS: Record<string, [string, Sift]> = {
  rev: ['revision', whole(having({ id: text, n: number, by: text }))],
  name: ['name', whole(isText)],
  comments: ['comments', whole(isText)],
  looks: ['appearances', entries(isLook)],
  names: ['names of bodies', entries(isText)],
  params: ['parameters', entries(having({ expr: either(isText, isNumber), unit: text, comment: text }))],
  namedViews: ['named views', items(having({ name: isText, pos: point, target: point, up: point }))],
  skView: ['display of sketches', entries(listOf(isText))],
  selSets: ['selection sets', items(having({ name: isText, items: listOf(isKept) }))],
  tlGroups: ['timeline groups', entries(having({ name: isText }))],
  brGroups: [
    'browser groups',
    (value, lost) =>
      isRecord(value)
        ? {
            bodies: groups(value.bodies ?? [], lost) ?? [],
            sketches: groups(value.sketches ?? [], lost) ?? [],
          }
        : void lost(),
  ],
  detail: ['detail of bodies', entries(oneOf('low', 'medium', 'high'))],
  plasticRules: [
    'plastic rules',
    whole(having({ process: text, nominal: number, min: number, draft: number })),
  ],
  customMats: ['materials', entries(isNumber)],
  units: ['units', whole(oneOf('mm', 'cm', 'm', 'in', 'ft'))],
  massUnit: ['units', whole(oneOf('g', 'kg', 'oz', 'lb'))],
  designType: ['design type', whole(oneOf('hybrid', 'part', 'assembly'))],
  canvases: ['canvases', items(isCanvas)],
  flatPatterns: [
    'flat patterns',
    items(having({ name: text, face: maybe(having({ p: point, n: maybe(point) })) })),
  ],
  smRules: [
    'sheet metal rules',
    entries(having({ thickness: number, radius: number, k: number, gap: number })),
  ],
  smActive: ['sheet metal rules', whole(isText)],
  config: ['configurations', whole(isConfig)],
  scene: ['scene', whole(isRecord)],
  motionLinks: ['motion links', items(isRecord)],
  motionStudy: ['motion study', whole(isRecord)],
  costRates: ['cost rates', whole(isRecord)],
  routeSlack: ['route slack', whole(isNumber)],
  drawings: ['drawings', items(isRecord)],
  panels: ['panels', items(isRecord)],
};

const isKnownAreas = having({
  used: listOf(having({ pt: maybe(isPoint(2)), around: listOf(isText) })),
  curves: listOf(isText),
});

/** What the window reads of any feature. The fields of its type are its case's to refuse. */
const FEATURE: Record<string, Sift> = {
  name: whole(isText),
  group: whole(isKey),
  exprs: entries(isText),
  refs: whole(recordOf(isRecord)),
  targets: items(isText),
  areas: whole(listOf(isKnownAreas)),
};
const SIFTS: Record<string, typeof FEATURE> = {
  sketch: { ...FEATURE, entities: items(isEntity), constraints: items(isConstraint) },
  // Places, where other features name bodies.
  dupjoints: { ...FEATURE, targets: items(isRecord) },
};

function siftField(record: Record<string, any>, key: string, sift: Sift, lost: () => void): void {
  if (record[key] == null) return;
  record[key] = sift(record[key], lost);
  if (record[key] === undefined) delete record[key];
}

const kindOf = (value: unknown) => (Array.isArray(value) ? 'list' : typeof value);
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
    const lost = () => damaged.add(f.name ?? f.type);
    for (const [key, sift] of Object.entries(Object.hasOwn(SIFTS, f.type) ? SIFTS[f.type] : FEATURE))
      siftField(f, key, sift, key === 'name' ? () => damaged.add('names of features') : lost);
    if (f.type === 'sketch') f.entities ??= [];
  }
  for (const [key, [name, sift]] of Object.entries(PARTS)) siftField(doc, key, sift, () => damaged.add(name));
  return [...damaged];
}
