// Dialogs of sketch tools. They are command dialogs, so fields, keys and numbers work as everywhere;
// here they are tied to the tool: it ends with its dialog, and the dialog with its tool.
import { closeCommand, openCommand, renderDialog } from '../../../app/commands';
import { problemOf, unreadable } from '../../../app/commands/dialog/numbers';
import type { CommandDef, Values } from '../../../app/commands/types';
import { A } from '../../../app/state';
import { toast } from '../../../ui/messages';
import type { SketchEditor } from '../sketch-editor';
import type { SketchDialog } from '../types';

export interface ToolDialog extends Pick<CommandDef, 'defaults' | 'fields'> {
  /** After every change of a value or a pick. */
  preview(s: SketchEditor, values: Values): void;
  /** Answers what is missing, and then the dialog stays open. */
  accept(s: SketchEditor, values: Values): string | undefined;
  /** What would be lost without OK; empty where nothing was typed. */
  entry(values: Values): string;
  /** Why it may not be possible without OK. */
  lacks: string;
  /** Forgets picks and preview. */
  clear(s: SketchEditor): void;
}

export const toolDialog = ({ preview, accept, clear, defaults, fields }: ToolDialog): CommandDef => ({
  defaults,
  fields,
  live: ({ values }) => preview(A.sketcher, values),
  onOk({ values }) {
    const missing = accept(A.sketcher, values);
    if (missing) toast(missing);
    return !missing;
  },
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
  { accept, entry, lacks }: ToolDialog,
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
    finish() {
      const typed = entry(cmd.values);
      const wrong = unreadable(cmd)?.key;
      const leftOut = (what: string, why?: string) =>
        toast(`${what} was left out of the sketch. ${why}`, 'err');
      if (wrong) leftOut(typed || `“${cmd.typed[wrong].text}”`, problemOf(cmd, wrong));
      else if (typed && accept(s, cmd.values)) leftOut(typed, lacks);
    },
    get pickCurve() {
      return pickCurve?.(cmd.values);
    },
  };
}
