import { hook } from '../../../base/hook';
import type { ControlProject } from '../../../engine/controls';

/** The wire list and the terminal plan as HTML; the panel drawings fill this. */
export const reportTables = hook((_project: ControlProject): string => '');
