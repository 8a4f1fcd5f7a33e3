// Fields that the analysis dialogs have in common.
import type { Caption, Command } from '../../types';

export const bodiesField = (label = 'Bodies') =>
  ({ key: 'bodies', type: 'sel', label, filter: 'bodies', hint: 'bodies (none = all)' }) as const;

export const directionField = (otherwise: string) =>
  ({
    key: 'dir',
    type: 'sel',
    label: 'Direction',
    filter: 'axes',
    single: true,
    planar: true,
    hint: `a flat face, edge or axis (default: ${otherwise})`,
  }) as const;

export const FLIP = { key: 'flip', type: 'check', label: 'Flip Direction' } as const;

/** What the dialog has found, which it keeps in `result`; `before` until then. */
export const resultField = <V>(before: string) =>
  ({ key: 'res', type: 'info', text: (cmd: Command<V>): Caption => cmd.result ?? before }) as const;
