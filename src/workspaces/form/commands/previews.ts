// Dialogs that change the selected faces or edges. Each previews on the cage that it opened on, and
// OK does the work once, on that same cage.
import { info, length, plain } from '../../../app/commands/kit/rows';
import { addCommands, command } from '../../../app/commands/table';
import type { CommandDef, FieldOf } from '../../../app/commands/types';
import { clamp } from '../../../base/numbers';
import { bevelEdges } from '../../../engine/form/bevel';
import { slideEdges } from '../../../engine/form/edges';
import { extrudeFaces } from '../../../engine/form/faces';
import { toast } from '../../../ui/messages';
import { formUI, handlesInView } from '../mode';
import { formSelText, keysOf, type PickFilter } from '../selection';

/**
 * Builds dialogs from a short record of rows, a preview and a final action, with a line that tells
 * what is selected. `previewed` opens a preview in formUI, redraws it for each change of the
 * values and ends it on closing. OK itself just checks that something is chosen; the lasting
 * change comes from `apply` during closing, after the preview has ended.
 */
export const selectionRow = (label: string) =>
  ({ key: 'selinfo', type: 'info', text: () => `${label}: ${formSelText(formUI.sel)}` }) as const;

interface Previewed<V> {
  values: V;
  rows: FieldOf<V>[];
  filter?: PickFilter;
  /** The preview has edges and faces that the cage has not. */
  renumbers?: true;
  /** What the tool works on, and what is said when there is none of it. */
  needs: [chosen: () => unknown[], refusal: string];
  /**
   * Runs again for every change of the values, so it must show the total effect and not add to the
   * last one.
   */
  preview(values: V): void;
  /**
   * Runs once, after an accepted dialog has ended its preview.
   */
  apply(values: V): void;
  manip?: CommandDef<V>['manip'];
}

const previewed = <V>({
  values,
  rows,
  filter = 'auto',
  renumbers,
  needs,
  preview,
  apply,
  manip,
}: Previewed<V>) =>
  command<V>({
    form: true,
    formSel: true,
    // Copied, because `values` belongs to the command's definition and would otherwise carry one
    // dialog's edits into the next.
    defaults: () => ({ ...values }),
    fields: () => rows,
    manip,
    onOpen() {
      formUI.beginPreview(renumbers);
      formUI.filter = filter;
    },
    live: cmd => preview(cmd.values),
    // Makes no change to the cage. Answering false, after the refusal is shown, keeps the dialog
    // open so that the user can still select something.
    onOk() {
      const [chosen, refusal] = needs;
      if (!chosen().length) toast(refusal);
      return chosen().length > 0;
    },
    // The order matters: ending the preview first lets `apply` start from the cage that the dialog
    // opened on, or the change would be made on top of its own preview. Cancelling stops after the
    // first step.
    onClose(cmd, ok) {
      formUI.endPreview();
      if (ok) apply(cmd.values);
    },
  });

/**
 * Keeps the new loop off both ends of the edges it crosses, where it would meet the existing ones.
 * 0 counts as unset and gives the middle, 0.5; 1 gives 0.98.
 */
const loopAt = (t: number): number => clamp(t || 0.5, 0.02, 0.98);
/**
 * Stops short of a full slide, so that edges don't land on their neighbours: 1.5 becomes 0.95.
 */
const slideBy = (t: number): number => clamp(t, -0.95, 0.95);
const orZero = { otherwise: 0 };

addCommands({
  fm_extrude: previewed({
    values: { dist: 10 },
    rows: [selectionRow('Faces'), { ...length('dist', 'Distance'), ...orZero }],
    filter: 'f',
    needs: [() => formUI.selFaces(), 'Select faces to extrude'],
    // A distance of 0 skips the extrusion, which would otherwise make side walls of no height.
    preview: ({ dist }) => formUI.preview(cage => dist && extrudeFaces(cage, formUI.twinnedFaces(), dist)),
    apply: ({ dist }) => formUI.extrude(dist),
    manip() {
      const o = formUI.selCenter();
      if (!o) return [];
      return handlesInView([{ o, n: formUI.selNormal(), key: 'dist', tip: 'Extrude distance', unit: 'mm' }]);
    },
  }),
  fm_insertedge: previewed({
    values: { t: 0.5 },
    rows: [
      selectionRow('Edge'),
      { ...plain('t', 'Position', 0.05), ...orZero },
      info('A new edge loop goes across the ring of the selected edge; Position 0–1 slides it along.'),
    ],
    filter: 'e',
    renumbers: true,
    needs: [() => keysOf(formUI.sel), 'Select an edge first'],
    // Goes through the same loopAt as `apply`, so the loop lands where it was shown.
    preview: ({ t }) => formUI.previewInsertEdge(loopAt(t)),
    apply: ({ t }) => formUI.insertEdge(loopAt(t)),
  }),
  fm_bevel: previewed({
    values: { w: 1 },
    rows: [selectionRow('Edges'), { ...length('w', 'Bevel Width'), ...orZero }],
    renumbers: true,
    needs: [() => formUI.selEdges(), 'Select edges first'],
    preview: ({ w }) => formUI.preview(cage => w > 0 && bevelEdges(cage, formUI.twinnedEdges(), w)),
    apply: ({ w }) => formUI.bevel(w > 0 ? w : 1),
  }),
  fm_slide: previewed({
    values: { t: 0.25 },
    rows: [selectionRow('Edges'), { ...plain('t', 'Slide (−1…1)', 0.05), ...orZero }],
    needs: [() => formUI.selEdges(), 'Select edges first'],
    preview: ({ t }) =>
      formUI.preview(cage =>
        formUI.moveWithTwins(cage, () => slideEdges(cage, formUI.selEdges(), slideBy(t))),
      ),
    apply: ({ t }) => formUI.slide(slideBy(t)),
  }),
});
