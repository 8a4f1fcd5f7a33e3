// Fingerprints as they come from a file.
import { having, isPoint, isText, listOf, maybe } from '../../../base/checks';

const texts = maybe(listOf(isText));

export const isFingerprint = having({
  k: isText,
  n: isPoint(3),
  d: isPoint(3),
  t: isText,
  w: texts,
  v: texts,
  o: maybe(isPoint(3)),
});
