// Calls and jumps that lead nowhere, as a deleted sheet or one that is no subroutine any more leaves them behind.
import { devicesOn, ladders } from '../project';
import { routineCalled } from '../scan';
import type { ControlProject } from '../types';

const labelOf = ({ label = '' }: { label?: string }) => label.toUpperCase();

export const lostJumps = (project: ControlProject): { msg: string; sheet: string; r: number }[] =>
  ladders(project).flatMap(sheet => {
    const devices = devicesOn(sheet);
    const labels = new Set(devices.filter(({ e }) => e.type === 'lbl').map(({ e }) => labelOf(e)));
    return devices.flatMap(({ e, r, line }) => {
      const place = { sheet: sheet.id, r };
      if (e.type === 'jsr' && !routineCalled(project, e.routine))
        return {
          msg: `Line ${line}: the JSR calls ${e.routine || '…'}, and no subroutine has that name`,
          ...place,
        };
      if (e.type === 'jmp' && !labels.has(labelOf(e)))
        return { msg: `Line ${line}: ${sheet.name} has no label ${e.label || '…'} to jump to`, ...place };
      return [];
    });
  });
