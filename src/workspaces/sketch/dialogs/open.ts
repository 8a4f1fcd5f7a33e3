// Dialogs of sketch tools. They are command dialogs, so fields, keys and numbers work as everywhere;
// here they are tied to the tool: it ends with its dialog, and the dialog with its tool.
import { closeCommand, openCommand, renderDialog } from '../../../app/commands';
import type { CommandDef, Values } from '../../../app/commands/types';
import { A } from '../../../app/state';
import type { SketchEditor } from '../sketch-editor';
import type { SketchDialog } from '../types';

export interface ToolDialog extends Pick<CommandDef, 'defaults' | 'fields'> {
  /** After every change of a value or a pick. */
  preview(s: SketchEditor, values: Values): void;
  /** False keeps the dialog open. */
  accept(s: SketchEditor, values: Values): boolean;
  /** Forgets picks and preview. */
  clear(s: SketchEditor): void;
}

export const toolDialog = ({ preview, accept, clear, ...fields }: ToolDialog): CommandDef => ({
  ...fields,
  live: ({ values }) => preview(A.sketcher, values),
  onOk: ({ values }) => accept(A.sketcher, values),
  onClose() {
    const s = A.sketcher;
    clear(s);
    if (!s.skDialog) return; // closed by another tool
    s.skDialog = null;
    s.setTool('select');
  },
});

/** The dialog that the tool was added with. */
export function openToolDialog(
  s: SketchEditor,
  tool: string,
  pickCurve?: (values: Values) => SketchDialog['pickCurve'],
): void {
  openCommand(tool);
  const cmd = A.cmd!;
  s.skDialog = {
    tool,
    refresh() {
      renderDialog();
      cmd.update();
    },
    cancel() {
      s.skDialog = null;
      closeCommand(false);
      s.render();
    },
    get pickCurve() {
      return pickCurve?.(cmd.values);
    },
  };
}
