// The tools of the editor: where each works, and what it tells the user.
import type { Side } from '../../../engine/elec/types';

/**
 * 'sch' is the schematic tab and 'brd' the board tab. The mode is also saved in undo steps, so its
 * two strings are compared when a step is restored.
 */
export type Mode = 'sch' | 'brd';

// biome-ignore format: a table
const TOOLS = {
  select: { hint: '' },
  add: { only: 'sch', hint: 'Click to place. R rotates, M mirrors, Esc finishes.' },
  wire: { only: 'sch', hint: 'Click to start a net wire (pins and wires snap), click to add corners, click a pin or wire to finish. Right-click flips the bend. Esc cancels.' },
  label: { only: 'sch', hint: 'Click a wire to give its net a name label.' },
  name: { only: 'sch', hint: 'Click a part to rename it.' },
  value: { only: 'sch', hint: 'Click a part to change its value.' },
  copy: { only: 'sch', hint: 'Click a part to copy it.' },
  delete: { hint: 'Click a part, wire or label to delete it.' },
  rotate: { hint: 'Click a part to rotate it 90°.' },
  mirror: { hint: 'Click a part to mirror it.' },
  move: { hint: 'Drag a part to move it.' },
  route: { only: 'brd', hint: 'Click a pad, via or trace end to start routing; click to add corners; finish on a pad of the same net. Space switches layer (adds a via).' },
  ripup: { only: 'brd', hint: 'Click a trace to rip it up (Shift = the whole net).' },
  via: { only: 'brd', hint: 'Click to place a via on the trace or net under the cursor.' },
  polygon: { only: 'brd', hint: 'Click the corners of the copper pour, double-click to finish.' },
  hole: { only: 'brd', hint: 'Click to place a 3.2 mm mounting hole.' },
  text: { only: 'brd', hint: 'Click to place silkscreen text.' },
  outline: { only: 'brd', hint: 'Click the corners of the board outline, double-click to finish.' },
  measure: { only: 'brd', hint: 'Click two points to measure.' },
} satisfies Record<string, { only?: Mode; hint: string }>;

/**
 * The union of the table's keys, so a new row makes a new tool. This works because `satisfies`
 * checks the rows without widening the keys to string.
 */
export type Tool = keyof typeof TOOLS;

/**
 * Undefined means that the tool works on both tabs, as for 'move'; 'wire' gives 'sch'. The cast is
 * needed because rows without `only` have no such property in their literal type.
 */
export const onlyIn = (tool: Tool): Mode | undefined => (TOOLS[tool] as { only?: Mode }).only;

/**
 * Depends on tab and layer, so the text must be asked for again when either changes: 'route' on
 * the bottom layer ends in " Layer: BOTTOM."
 */
export function hintOf(tool: Tool, mode: Mode, layer: Side): string {
  // Comes before the table lookup, whose one row for 'mirror' has the schematic's wording.
  if (tool === 'mirror' && mode === 'brd') return 'Click a part to flip it to the other side of the board.';
  return TOOLS[tool].hint + (tool === 'route' ? ` Layer: ${layer.toUpperCase()}.` : '');
}
