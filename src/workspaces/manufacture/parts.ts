// The bodies that a setup machines: what is said when one is missing, or comes or goes and moves the stock.
import { bodyName } from '../../app/document/names';
import { A } from '../../app/state';
import { roundTo } from '../../base/numbers';
import { someInWords } from '../../base/words';
import { camBody } from '../../engine/cam/bodies';
import { ofSetup } from '../../engine/cam/context';
import { bodiesBox, carryStock, stockBox, wcsOrigin } from '../../engine/cam/records';
import type { CamSetup } from '../../engine/cam/types';
import { toast } from '../../ui/messages';

export const displayedBodies = () => A.viewer.bodies.filter(({ visible }) => visible);

/** The picked bodies, and what has come apart from them since. */
export function withPieces({ bodies, leftOut }: Pick<CamSetup, 'bodies' | 'leftOut'>): string[] {
  const keys = new Set(bodies);
  for (const { key, from, piece } of A.result.bodies)
    if (piece && keys.has(from!) && !leftOut?.includes(key)) keys.add(key);
  return [...keys];
}

export const partsOf = (setup: CamSetup) =>
  ofSetup({ ...setup, bodies: withPieces(setup) }, displayedBodies());

const PICK = 'under Model in the Setup dialog';

/** The picked bodies that are not there to be machined, in words. */
export const missingParts = (setup: CamSetup): string[] =>
  setup.bodies.flatMap(key => {
    const body = A.viewer.bodies.find(one => one.key === key);
    if (body?.visible) return [];
    const name = (body && bodyName(body)) ?? A.names[key] ?? setup.madeFor?.names[key];
    return `${name ?? 'A picked body'} ${body ? 'is hidden' : 'is gone'}`;
  });

/** A stock of fixed size does not grow with the part. */
export function sayTooSmall(setup: CamSetup): void {
  const parts = partsOf(setup).map(camBody);
  if (setup.stock.mode !== 'fixed' || !parts.length) return;
  const [stock, part] = [stockBox(setup, parts), bodiesBox(parts)];
  const beyond = Math.max(
    ...stock.min.map((low, i) => Math.max(low - part.min[i], part.max[i] - stock.max[i])),
  );
  if (beyond > 0.01)
    toast(
      `${setup.name}: the part reaches ${roundTo(beyond, 2)} mm beyond its stock of fixed size — make the stock larger on the Stock tab of the Setup dialog`,
      'err',
    );
}

/** Refuses where nothing is left to machine, and names what is left out of the rest. */
export function checkParts(setup: CamSetup): void {
  const missing = missingParts(setup);
  if (!partsOf(setup).length)
    throw new Error(
      missing.length
        ? `${setup.name} has nothing to machine: ${missing.join(', ')}. Show it, or pick another body ${PICK}`
        : `${setup.name} has nothing to machine: no body is visible`,
    );
  for (const text of missing) toast(`${setup.name}: ${text}, so it is left out`, 'err');
}

const named = (names: string[]) => `${someInWords(names)} ${names.length > 1 ? 'are' : 'is'}`;

/** No picked bodies means every visible one: then another body moves the stock, and the origin with it. */
export function watchStock(setup: CamSetup): void {
  setup.leftOut ??= withPieces(setup).filter(key => !setup.bodies.includes(key));
  const bodies = partsOf(setup);
  if (!bodies.length) return;
  carryStock(setup, bodies.map(camBody));
  const then = setup.madeFor;
  const names = Object.fromEntries(bodies.map(body => [body.key, bodyName(body)]));
  const box = stockBox(setup, bodies.map(camBody));
  setup.madeFor = { names: setup.bodies.length ? { ...then?.names, ...names } : names, box };
  if (!then || setup.bodies.length) return;

  const moved = (['min', 'max'] as const).some(end =>
    box[end].some((at, i) => Math.abs(at - then.box[end][i]) > 1e-3),
  );
  const came = Object.keys(names).filter(key => !Object.hasOwn(then.names, key));
  const went = Object.keys(then.names).filter(key => !Object.hasOwn(names, key));
  if (!moved || !(came.length || went.length)) return;
  const [from, to] = [then.box, box].map(one => wcsOrigin(setup, one));
  const what = to.some((at, i) => Math.abs(at - from[i]) > 1e-3) ? 'stock and the origin of' : 'stock of';
  const texts = [
    came.length && `${named(came.map(key => names[key]))} machined too`,
    went.length && `${named(went.map(key => then.names[key]))} no longer machined`,
  ];
  toast(
    `The ${what} ${setup.name} ${what === 'stock of' ? 'has changed' : 'have moved'}: ${texts.filter(Boolean).join(', and ')}. ${came.length ? `To leave a body out, pick the others ${PICK}` : `To keep the stock, pick the bodies ${PICK}`}`,
    'err',
  );
}
