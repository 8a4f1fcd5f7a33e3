import type { Tool } from '../board';
import { DIMENSION_TOOLS } from './dimensions';
import { MARK_TOOLS } from './marks';
import { NOTE_TOOLS } from './notes';
import { VIEW_TOOLS } from './views';

export const TOOLS: Record<string, Tool> = {
  select: { hint: 'Click a view, dimension or note to select it. Drag views to move them.' },
  ...VIEW_TOOLS,
  ...DIMENSION_TOOLS,
  ...MARK_TOOLS,
  ...NOTE_TOOLS,
};
