// Setups as they come from a file or a script: what cannot be used is dropped or set back, and counted.
import {
  type Check,
  either,
  having,
  isNumber,
  isPoint,
  isRecord,
  isText,
  listOf,
  maybe,
  oneOf,
  recordOf,
} from '../../base/checks';
import { Sieve } from '../../base/sieve';
import { isOpKind, PRINT_DEFAULTS } from './kinds';
import { BOX_POINTS, newOp, newSetup } from './records';
import { isFingerprint } from '../kernel/picks/noted/check';
import { type CamOperation, type CamSetup, OP_NUMBERS } from './types';

type Checks = Record<string, Check>;
const isFlag = oneOf(true, false);
const all = (keys: readonly string[], check: Check): Checks =>
  Object.fromEntries(keys.map(key => [key, check]));

const OP_CHECKS: Checks = {
  ...all([...OP_NUMBERS, ...Object.keys(PRINT_DEFAULTS)], maybe(isNumber)),
  ...all(['id', 'name', 'tool', 'coolant', 'topRef', 'bottomRef', 'direction'], isText),
  ...all(['error', 'cycle', 'sketch', 'support', 'preset', 'feature', 'side'], maybe(isText)),
  leadIn: maybe(value => isFlag(value) || isNumber(value)),
  skipHoles: maybe(
    listOf(
      either(
        isText,
        having({
          ...all(['x', 'y', 'dia'], isNumber),
          names: listOf(isText),
          among: isPoint(2),
          group: isText,
          drill: maybe(isNumber),
        }),
      ),
    ),
  ),
  curves: maybe(listOf(listOf(isPoint(2)))),
  faceSel: maybe(listOf(having({ body: isText, point: isPoint(3), ref: maybe(isFingerprint) }))),
  holes: maybe(listOf(having(all(['x', 'y', 'dia', 'top', 'bottom'], isNumber)))),
};

const BOX = having({ min: isPoint(3), max: isPoint(3) });

const PARTS: Record<'stock' | 'wcs' | 'program', Checks> = {
  stock: {
    ...all(['side', 'top', 'bottom'], isNumber),
    fixed: maybe(BOX),
    around: maybe(having({ bodies: isText, foot: isPoint(3) })),
  },
  wcs: { point: oneOf(...BOX_POINTS) },
  program: { number: isNumber, name: isText, comment: isText },
};

const SETUP_CHECKS: Checks = {
  id: isText,
  name: isText,
  bodies: listOf(isText),
  leftOut: maybe(listOf(isText)),
  madeFor: maybe(having({ names: recordOf(isText), box: BOX })),
  machine: maybe(
    having({
      name: isText,
      travel: maybe(isPoint(3)),
      ...all(['rpm', 'axes', 'rapid', 'laserMax'], maybe(isNumber)),
    }),
  ),
};

const isSound =
  (checks: Checks) =>
  ([key, value]: [string, unknown]): boolean =>
    !Object.hasOwn(checks, key) || checks[key](value);

/** What an operation may be given. */
export const OP_FIELDS: readonly string[] = [
  ...Object.keys(OP_CHECKS),
  ...'multiDepth spotAll insideOut handed spring shoulders cleanup compensation rampType retractPolicy bound finishPass suppressed'.split(
    ' ',
  ),
];

/** The keys of an operation that hold what they must not. */
export const faultyOpFields = (op: object): string[] =>
  Object.entries(op).flatMap(field => (isSound(OP_CHECKS)(field) ? [] : [field[0]]));

export function readSetups(given: unknown): { setups: CamSetup[]; damaged: number } {
  const sieve = new Sieve();
  const listed = (list: unknown) => sieve.keep(list as Record<string, unknown>[], isRecord);
  const sound = <T extends object>(fresh: T, found: unknown, checks: Checks): T => {
    const kept = sieve.keep(isRecord(found) ? Object.entries(found) : [], isSound(checks));
    return { ...fresh, ...Object.fromEntries(kept) };
  };
  const readOp = (found: Record<string, unknown>): CamOperation => {
    const fresh = newOp(found.type as CamOperation['type'], 1, '');
    const { basis, lostPicks, sketchCurves, ...op } = sound(fresh, found, OP_CHECKS);
    return { ...op, toolpath: null, faces: null, holes: null };
  };
  const setups = listed(given).map((found, i): CamSetup => {
    const fresh = newSetup(i + 1);
    return {
      ...sound(fresh, found, SETUP_CHECKS),
      stock: sound(fresh.stock, found.stock, PARTS.stock),
      wcs: sound(fresh.wcs, found.wcs, PARTS.wcs),
      program: sound(fresh.program, found.program, PARTS.program),
      ops: sieve.keep(listed(found.ops), ({ type }) => isOpKind(type)).map(readOp),
    };
  });
  return { setups, damaged: sieve.dropped };
}
