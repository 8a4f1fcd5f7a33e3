// What a new solid does to the bodies that are there, beside what was asked for: dialogs tell of it.
import type { FeatureRecord } from '../../../engine/kernel/types';
import { listInWords, someInWords } from '../../../base/words';
import { tellingBodyName } from '../../document/names';
import { A } from '../../state';
import type { Command } from '../types';
import { madeOne, missedPart, leftApart } from './joins';

function nameOf(key: string): string {
  const body = A.result.bodies.find(one => one.key === key);
  return body ? tellingBodyName(body) : A.names[key] || key;
}

/** Bodies that nobody sees may lie within the reach of a hole or a join. */
function hiddenChanges(keys: string[]): string {
  const hidden = keys.filter(key => A.hidden.bodies.has(key));
  if (!hidden.length) return '';
  return `This also changes ${listInWords(hidden.map(nameOf))}, which ${hidden.length > 1 ? 'are' : 'is'} hidden`;
}

/** What is cut away goes from all that lies in the way, also far behind the body on which it was drawn. */
function cutBehind(id: string, keys: string[]): string {
  const f = [A.cmd?.preview, ...A.features].find(one => one?.id === id);
  const { unasked, home = A.result.notes[f?.sketch]?.home ?? [] } = A.result.notes[id] ?? {};
  const isMeant = (key: string) => home.includes(key);
  const others = keys.filter(key => !isMeant(key) && !A.hidden.bodies.has(key));
  const also = keys.some(isMeant);
  if (!f || !unasked || others.length < (also ? 1 : 2)) return '';
  const does = HOLES.includes(f.type) ? 'drills' : f.op === 'intersect' ? 'changes' : 'cuts';
  return `This ${also ? 'also ' : ''}${does} ${someInWords(others.map(nameOf))}${howToSpare(f)}`;
}
const HOLES = ['hole', 'geopattern', 'pattern', 'cpattern'];

function howToSpare({ type, through }: FeatureRecord): string {
  if (type === 'extrude') return ' — pick Objects To Cut to spare the others';
  if (type !== 'hole' && type !== 'geopattern') return '';
  return ` — give ${through === false ? 'less' : 'a'} depth to end it sooner`;
}

/** The far wall of a tray is seldom meant, and seldom in sight. */
function farWalls(id: string): string {
  const { home = [], walls = 1 } = A.result.notes[id] ?? {};
  return walls > 1
    ? `This goes through ${walls} walls of ${nameOf(home[0])} — give a depth to end it sooner`
    : '';
}

/** What was drawn on a part to be joined to it may just miss it. */
function missesPart(id: string): string {
  const f = [A.cmd?.preview, ...A.features].find(one => one?.id === id);
  const isApart = f?.op === 'join' && A.result.bodies.some(({ key }) => key === id);
  const part = isApart && !A.result.warnings[id] && missedPart(f);
  return part ? `It does not touch ${nameOf(part)}: it is a body of its own` : '';
}

/** A post between tray and board welds them together. */
const unites = (names: string[]): string =>
  names.length ? `This makes ${listInWords(names)} one body — choose New Body to keep them apart` : '';

/** What a feature has done beside what was asked for, with the dialog that it comes from. */
export function sideEffects(id: string, cmd: Command | null = null): string {
  const { changed = [] } = A.result.notes[id] ?? {};
  const f = cmd && [cmd.preview, ...A.features].find(one => one?.id === id);
  const apart = f ? leftApart(f, cmd) : '';
  const behind = cutBehind(id, changed) || farWalls(id);
  return [unites(madeOne(id, cmd)), apart, missesPart(id), hiddenChanges(changed), behind]
    .filter(Boolean)
    .join(' · ');
}

/** What the dialog says of its preview. */
export const previewText = (id: string): string =>
  A.result.errors[id] ?? [A.result.warnings[id], sideEffects(id, A.cmd)].filter(Boolean).join(' · ');
