// The checks of a boolean. Each knows one kind of wrong result, or one place at which the kernel makes such. A new one is an
// entry here; `npm run bench modeller` prints how often each says yes.
import type { KernelShape } from '../../../types';
import { isSpeck, lacksEdge } from '../../check';
import { asked, attempt, type Entry, firstOf, orElse, TookTooLong } from '../../runtime';
import { facesOf, surfaceType } from '../../shape';
import type { BooleanOperation } from '../run/operate';
import { endsUnderRing, gapsAtTips, grazesPole, touchesOwnTip } from '../run/poles';
import { meetAtOwnLine } from '../run/touching';
import { areRoundAndSlack, shareRound } from './beside-rounds';
import { fillsHollow, hasGrazingBore, mayLeaveHollow, overlooksOne } from './overlooked';
import { leavesPlug, standInRow } from './plugs';
import { mayMissCrossing, mayMissFlatCrossing } from './missed-crossings';
import { pinchedFaces } from './new-outlines';
import { lacksFarFace } from './untouched';

/** What a check is given: a result, and what it was made of. */
export interface Outcome {
  operation: BooleanOperation;
  shapes: readonly KernelShape[];
  tools: readonly KernelShape[];
  /** Shapes and tools. */
  inputs: readonly KernelShape[];
  result: KernelShape;
  /** The faces of the result that no input has. */
  made: readonly KernelShape[];
  /** The kernel's own check of the result, which takes a while. */
  isValid: () => boolean;
  /** Whether new corners are as small as they should be. */
  hasTightCorners: boolean;
  /** Whether most of the skin is as it was, between flat and round walls, and no check had a doubt: nothing that takes long is asked then. */
  isPlain: boolean;
  /** Whether it weighs no more and no less than it can. */
  keepsLimits: () => boolean;
}

/**
 * What follows from a yes. `wrong`: the result is not taken, and other ways are tried. `closely`: points all over the result
 * tell whether it is right, which takes some tenths of a second. `roughly`: fewer points do.
 */
type Answer = 'wrong' | 'closely' | 'roughly';

interface Check extends Entry {
  yes: Answer;
  is: (outcome: Outcome) => boolean;
}

/** Where solids touch in these ways, the kernel may overlook a crossing, or spoil a face. */
const TOUCHES: readonly Check[] = [
  {
    name: 'grazes a pole',
    for: 'a ball cut by a wall that passes its pole by less than a micrometre',
    yes: 'closely',
    is: ({ inputs }) => grazesPole(inputs),
  },
  {
    name: 'ends under a ring',
    for: 'a ring cut out of a box that is as high, and whose edges touch it',
    yes: 'closely',
    is: ({ inputs }) => endsUnderRing(inputs),
  },
  {
    name: 'touches its own tip',
    for: 'a plate cut where the tip of a pit comes to its far side',
    yes: 'closely',
    is: ({ inputs }) => touchesOwnTip(inputs),
  },
  {
    name: 'passes beside a tip',
    for: 'a cone halved by a wall that passes its tip by a hair',
    yes: 'closely',
    is: ({ inputs }) => gapsAtTips(inputs).length > 0,
  },
  {
    name: 'meets at its own line',
    for: 'a plate cut where a ring-shaped hollow touches its sides',
    yes: 'closely',
    is: ({ inputs }) => meetAtOwnLine(inputs),
  },
  {
    name: 'is round and slack',
    for: 'a bottle turned from lines a hair askew, and its stopper',
    yes: 'closely',
    is: ({ shapes, tools }) => areRoundAndSlack(shapes, tools),
  },
];

/** In this order: what is quickly seen comes first. */
const CHECKS: readonly Check[] = [
  {
    name: 'leaves a plug',
    for: 'two bores side by side without room between them',
    yes: 'wrong',
    is: ({ operation, result, shapes, tools }) =>
      operation === 'BRepAlgoAPI_Cut' && leavesPlug(result, shapes, tools),
  },
  {
    name: 'fills a hollow',
    for: 'a post joined beside a round hollow, which was gone',
    yes: 'wrong',
    is: ({ operation, result, inputs, isPlain }) =>
      operation === 'BRepAlgoAPI_Fuse' && !isPlain && fillsHollow(result, inputs),
  },
  {
    name: 'lacks an edge',
    for: 'a round face that ends where its surface closes',
    yes: 'wrong',
    is: ({ made }) => made.some(lacksEdge),
  },
  {
    name: 'weighs too little or too much',
    for: 'a union lighter than one of its parts',
    yes: 'wrong',
    is: ({ keepsLimits, isPlain }) => !isPlain && !keepsLimits(),
  },
  {
    name: 'has loose corners',
    for: 'a ball that touches a wall, with a face without a size there',
    yes: 'closely',
    is: isLoose,
  },
  {
    name: 'leaves nothing',
    for: 'a cone with a quarter cut out along its axis',
    yes: 'closely',
    is: ({ operation, result }) => operation === 'BRepAlgoAPI_Cut' && !facesOf(result).length,
  },
  ...TOUCHES,
  {
    name: 'spoils a face',
    for: 'a neck bored out just as wide as it is within',
    yes: 'closely',
    is: outcome => maySpoil(outcome) && !outcome.isValid(),
  },
  {
    name: 'may miss a crossing',
    for: 'two pipes that cross, of which the kernel took one for outside the other',
    yes: 'closely',
    is: ({ inputs }) => mayMissCrossing(inputs),
  },
  {
    name: 'leaves a hollow',
    for: 'a cut into a hollow that touches the skin from within',
    yes: 'closely',
    is: ({ result, shapes, tools }) => mayLeaveHollow(result, shapes, tools),
  },
  {
    name: 'grazes a bore',
    for: 'a cut beside a bore that just comes to a flat side from within',
    yes: 'closely',
    is: ({ inputs }) => inputs.some(hasGrazingBore),
  },
  {
    name: 'overlooks one solid',
    for: 'a dome in a block, flush with its wall',
    yes: 'closely',
    is: ({ result, operation, shapes, tools }) =>
      !!attempt(() => overlooksOne(result, operation, shapes, tools)),
  },
  {
    name: 'lacks a far face',
    for: 'three solids joined, of which the kernel lost one',
    yes: 'closely',
    is: ({ result, operation, shapes, tools }) => lacksFarFace(result, operation, shapes, tools),
  },
  {
    name: 'has a whole ring',
    for: 'a block that ends in the middle of a ring, and shared nothing with it',
    yes: 'roughly',
    is: ({ inputs }) => inputs.some(isRing),
  },
  {
    name: 'may miss a flat crossing',
    for: 'a free form cut by flat walls, of which a whole piece was missing',
    yes: 'roughly',
    is: ({ inputs }) => mayMissFlatCrossing(inputs),
  },
];

/** The closer look: points on both sides of every skin. */
const POINTS: Entry = {
  name: 'holds something else',
  for: 'two pipes that cross, of which the kernel took one for outside the other',
};

/** Under these names they are counted. */
const LISTS: Record<Answer, string> = {
  wrong: 'checks that refuse a boolean',
  closely: 'checks that doubt a boolean',
  roughly: 'checks that doubt a boolean',
};

export const holdsSomethingElse = (look: () => boolean): boolean => asked(LISTS.wrong, POINTS, look);

/** The first check with that answer that says yes. */
export const checkThatSays = (answer: Answer, outcome: Outcome): Check | undefined =>
  firstOf(
    LISTS[answer],
    CHECKS,
    ({ yes }) => yes === answer,
    check => says(check, outcome) && check,
  );

/** What cannot be told of a sound union, as at a face that the kernel measures wrongly, is a doubt and no reason to refuse it. */
const says = (check: Check, outcome: Outcome): boolean =>
  orElse(
    () => check.is(outcome),
    failure => {
      if (check.yes === 'wrong' || failure instanceof TookTooLong) throw failure;
      return true;
    },
  );

/** Whether its edges meet badly. */
export function isLoose({ hasTightCorners, made }: Outcome): boolean {
  return !hasTightCorners || made.some(isSpeck);
}

/** Whether a face came out broken, at a place where that is known to happen: the kernel's own check takes too long for all. */
export const isSpoilt = (outcome: Outcome): boolean =>
  (maySpoil(outcome) || TOUCHES.some(({ is }) => is(outcome))) && !outcome.isValid();

const maySpoil = ({ shapes, tools, result, inputs }: Outcome): boolean =>
  shareRound(shapes, tools) || standInRow(tools) || pinchedFaces(result, inputs).length > 0;

/** A whole ring may stay whole, though flat walls end in its middle. */
function isRing(shape: KernelShape): boolean {
  const faces = facesOf(shape);
  return faces.length === 1 && surfaceType(faces[0]) === 'TORUS';
}
