// The faces that were picked for an operation. What is lost is never replaced: only where nothing was picked does a
// strategy look for its own.
import type { CamFace, CamOperation } from './types';

const AGAIN = 'Pick again on the Geometry tab';

const levelOnes = ({ faces }: CamOperation): CamFace[] => (faces ?? []).filter(({ loops }) => loops);

/** Null where nothing was picked. Throws where none of the picks can be cut. */
export function pickedFaces(op: CamOperation): CamFace[] | null {
  const level = levelOnes(op);
  if (level.length) return level;
  if (op.faces?.length) throw new Error(`No picked face is level, so nothing is cut. ${AGAIN}`);
  if (!op.lostPicks) return null;
  const lost = op.lostPicks > 1 ? 'The picked faces are' : 'The picked face is';
  throw new Error(`${lost} hidden or gone, so nothing is cut. ${AGAIN}`);
}

/** Counted by pick: the pieces of one could hide another that is lost. */
export function leftOutFaces(op: CamOperation): string | undefined {
  const { faces, lostPicks = 0 } = op;
  const level = levelOnes(op).length;
  if (!level) return undefined;
  const lost = lostPicks > 1 ? `${lostPicks} picked faces are` : 'A picked face is';
  const texts = [
    lostPicks && `${lost} hidden or gone, so only the rest is cut. ${AGAIN}`,
    level < faces!.length && 'A picked face is not level, so it is left out',
  ];
  return texts.filter(Boolean).join('. ') || undefined;
}
