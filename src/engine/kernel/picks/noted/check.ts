// Fingerprints as they come from a file.
import {
  type Check,
  having,
  isNumber,
  isPoint,
  isText,
  listOf,
  maybe,
  recordOf,
} from '../../../../base/checks';

const texts = maybe(listOf(isText));

const isStand = having({
  x: isPoint(3),
  n: isPoint(3),
  low: isPoint(3),
  high: isPoint(3),
  marks: maybe(recordOf(isPoint(3))),
  around: maybe(recordOf(listOf(isPoint(3)))),
  walls: texts,
  by: texts,
  at: maybe(isNumber),
});

const isSeat = having({
  at: isText,
  p: isPoint(3),
  n: isPoint(3),
  last: maybe(isPoint(3)),
  side: maybe(value => isFingerprint(value)),
  ends: texts,
});

const isCurve = having({
  id: isText,
  t: isText,
  sides: listOf(isNumber),
  body: isText,
  p: isPoint(3),
});

const isRide = having({ m: isPoint(16), by: isText });

const isPlace = {
  o: maybe(isPoint(3)),
  b: maybe(isStand),
  g: maybe(listOf(isPoint(3))),
  h: maybe(having({ o: isPoint(3), b: isStand })),
};

export const isFingerprint: Check = having({
  k: isText,
  n: isPoint(3),
  d: isPoint(3),
  t: isText,
  a: maybe(listOf(having({ d: isPoint(3), t: isText }))),
  w: texts,
  v: texts,
  u: maybe(having({ own: listOf(isText), others: listOf(isText) })),
  piece: maybe(having({ keys: listOf(isText), others: listOf(isText) })),
  ...isPlace,
  also: maybe(recordOf(having(isPlace))),
  on: maybe(isText),
  x: maybe(isPoint(3)),
  q: maybe(recordOf(isPoint(3))),
  id: maybe(isText),
  s: maybe(isSeat),
  m: maybe(isPoint(16)),
  rode: maybe(listOf(ride => ride === null || isRide(ride))),
  stand: maybe(listOf(isNumber)),
  curve: maybe(isCurve),
});
