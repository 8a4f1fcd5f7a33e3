// The tools of the sketch editor. Each adds itself with what it does; its name, hint and class stand
// in `texts.ts`. A tool becomes a command of the same id, so toolbar, menus and keys find it.
import { addCommands } from '../../../app/commands/table';
import type { CommandDef } from '../../../app/commands/types';
import { A } from '../../../app/state';
import type { Vec2 } from '../../../base/vec';
import type { SketchEntity } from '../../../engine/sketchcore';
import type { SketchEditor } from '../sketch-editor';
import type { CurveHit, PickItem, PointHit, SnapResult } from '../types';
import { TOOL_TEXTS } from './catalogue';

export interface SketchTool {
  /** The id of the command, where another command has the tool's own. */
  command?: string;
  /** Where it is not that of the command. */
  icon?: string;

  /** Create tools: the newest of `s.clicks` was just placed. */
  place?(s: SketchEditor): void;
  /** Ends a shape of any number of clicks: double click, Enter, Escape. */
  finish?(s: SketchEditor): void;

  /** Pick tools: a click, with what lies under it. */
  click?(s: SketchEditor, under: UnderClick): void;
  /** Other sketches are shown too, for their curves to be picked. */
  others?: boolean;

  /** Constraint tools: true when the picks were used up. */
  take?(s: SketchEditor, picks: PickItem[]): boolean;

  /** What would be made now: drawn, but not in the sketch. */
  preview?(s: SketchEditor): SketchEntity[] | Preview;
  /** The tool was chosen; for those that act on the selection or open a dialog. */
  start?(s: SketchEditor): void;
  /** The dialog that `openToolDialog` opens. */
  dialog?: CommandDef;
}

export interface Preview {
  ents: SketchEntity[];
  width?: number;
  dashed?: boolean;
}

export interface UnderClick {
  x: number;
  y: number;
  point: PointHit | null;
  curve: CurveHit | null;
  /** The point of the sketch plane; null when the ray misses it. */
  at: Vec2 | null;
  snap?: SnapResult;
}

export const TOOLS = new Map<string, SketchTool>();

export function addTool(id: string, tool: SketchTool): void {
  TOOLS.set(id, tool);
  const name = TOOL_TEXTS[id]?.name ?? id;
  const command = tool.command ?? id;
  const run = () => A.sketcher.setTool(id);
  addCommands({ [command]: { ...tool.dialog, name, icon: tool.icon ?? command, sketch: true, run } });
}
