// Whether what the kernel made of a boolean is right. The checks come first: most results need no closer look.
import type { KernelShape } from '../../../types';
import { attempt } from '../../runtime';
import { facesOf, isValid } from '../../shape';
import { limitsOf } from '../run/limits';
import type { BooleanOperation } from '../run/operate';
import { checkThatSays, holdsSomethingElse, isLoose, isSpoilt, type Outcome } from './checks';
import { tightnessOf } from './new-corners';
import { rightByPoints } from './by-points';
import { keepsTheRest } from './untouched';

/** So much coarser triangles still tell where flat walls go through free ones unseen: a whole piece is missing then. */
const ROUGH = 3;

/** `loose`: it holds what it should, but its edges meet badly. Another way may do better. */
export type Verdict = 'right' | 'loose' | 'wrong';

export interface Judge {
  verdictOn: (result: KernelShape) => Verdict;
  isSound: (result: KernelShape) => boolean;
  isTight: (result: KernelShape) => boolean;
}

export function judgeOf(
  operation: BooleanOperation,
  shapes: readonly KernelShape[],
  tools: readonly KernelShape[],
): Judge {
  const inputs = [...shapes, ...tools];
  const old = new Set(inputs.flatMap(facesOf));
  const hasTightCorners = tightnessOf(inputs);
  // Worked out for the first result that needs it, and kept for those of other ways.
  let keepsLimits: ReturnType<typeof limitsOf> | undefined;
  let holdsAll: ReturnType<typeof rightByPoints> | undefined;

  function outcomeOf(result: KernelShape): Outcome {
    let valid: boolean | undefined;
    return {
      operation,
      shapes,
      tools,
      inputs,
      result,
      made: facesOf(result).filter(face => !old.has(face)),
      hasTightCorners: hasTightCorners(result),
      isPlain: false,
      isValid: () => (valid ??= isValid(result)),
      keepsLimits: () => (keepsLimits ??= limitsOf(operation, shapes, tools))(result),
    };
  }
  const isRoughlyRight = (result: KernelShape) =>
    attempt(() => rightByPoints(operation, shapes, tools, ROUGH)(result));
  // What cannot be looked at is taken as it is.
  const isCloselyRight = (result: KernelShape) =>
    !holdsSomethingElse(
      () => attempt(() => (holdsAll ??= rightByPoints(operation, shapes, tools))(result)) === false,
    );

  function verdictOn(result: KernelShape): Verdict {
    const outcome = outcomeOf(result);
    const doubt = checkThatSays('closely', outcome);
    const suspicion = doubt ?? checkThatSays('roughly', outcome);
    const isPlain = !suspicion && keepsTheRest(result, operation, shapes, tools);
    if (checkThatSays('wrong', { ...outcome, isPlain })) return 'wrong';
    if (!suspicion || (!doubt && isRoughlyRight(result))) return 'right';
    if (!isCloselyRight(result)) return 'wrong';
    // Of a solid that was spoilt before, no way makes a whole one.
    return isLoose(outcome) || (isSpoilt(outcome) && inputs.every(isValid)) ? 'loose' : 'right';
  }
  return {
    verdictOn,
    isSound: result => !checkThatSays('wrong', outcomeOf(result)) && isCloselyRight(result),
    isTight: result => !isLoose(outcomeOf(result)),
  };
}
