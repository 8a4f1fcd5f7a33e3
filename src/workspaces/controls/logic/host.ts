// What the logic's commands and dialogs ask of the controls editor.
import type { ControlProject, ControlSheet, SheetHost } from '../../../engine/controls';
import type { Fbd } from '../../../engine/fbd';
import type { Sfc } from '../../../engine/sfc';

export interface LogicHost extends SheetHost {
  proj: ControlProject;
  readonly fbd: Fbd;
  readonly sfc: Sfc;
  /** Shows a sheet, fitted, with nothing selected and the plain tool, and redraws the tree. A text takes the focus. */
  show(sheet: ControlSheet): void;
  /** Appends a sheet as one undo step, and shows it. */
  addSheet<Sheet extends ControlSheet>(sheet: Sheet): Sheet;
}
