// When driven parts stand at their resting place: wherever several of them are changed or computed with as they were built.
import type { Command } from '../../../app/commands/types';
import { A } from '../../../app/state';
import { currentWorkspace, MANIFESTS } from '../../../app/workspace/table';
import { toast } from '../../../ui/messages';
import '../state';

const isDriven = (): boolean => Object.values(A.drive).some(({ angle, dist }) => angle || dist);

/** Features without an Operation that cut, group, move or copy by where parts lie to each other. */
const BY_PLACE = new Set([
  ...['hole', 'geopattern', 'emboss', 'rib', 'web', 'rip', 'dovetail'],
  ...['splitbody', 'splitface', 'replaceface', 'trimsurf', 'stitch', 'rigidgroup'],
  ...['move', 'align', 'arrange', 'mirror', 'pattern', 'cpattern', 'pathpattern'],
]);

/** What only changes the picked part, or joins it to another one, can be done where that is seen. */
const changesSeveral = ({ def: { feature }, values }: Command): boolean =>
  !!feature && ('op' in values || BY_PLACE.has(feature));

function whyResting(): string {
  if (A.mode === 'sketch') return 'While a sketch is open, driven parts stand at their resting place';
  if (MANIFESTS.get(currentWorkspace())?.asBuilt)
    return 'Driven parts stand at their resting place here — to keep them where you drove them, choose Capture Position in the design';
  return A.cmd && changesSeveral(A.cmd)
    ? `While ${A.cmd.def.name} is open, driven parts stand at their resting place`
    : '';
}

let said = '';

/** Says so once. */
export function mustRest(): boolean {
  const why = isDriven() ? whyResting() : '';
  if (why && why !== said) toast(why);
  said = why;
  return !!why;
}
