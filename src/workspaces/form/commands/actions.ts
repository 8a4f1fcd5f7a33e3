// Commands that act at once on the selection, and those that begin and end a form.
import { closeCommand } from '../../../app/commands';
import { info, length } from '../../../app/commands/kit/rows';
import { addCommands, command } from '../../../app/commands/table';
import type { CommandDef } from '../../../app/commands/types';
import { markChanged } from '../../../app/document/title';
import { A } from '../../../app/state';
import { openMenu } from '../../../ui/menu';
import { toast } from '../../../ui/messages';
import type { DisplayMode } from '../display';
import { formEnter, formFinish, formUI } from '../mode';

/** Edit Form keeps its move when the next tool is taken, as it does for the next selection. */
function endDialog(): void {
  closeCommand(A.cmdId === 'fm_edit');
  closeCommand(false);
}

/** An open dialog goes first: it would put its own cage back over the tool's work. */
const tool = (run: () => void): CommandDef => ({
  form: true,
  run() {
    endDialog();
    run();
  },
});

const DISPLAYS: [DisplayMode, string][] = [
  ['box', 'Box Display'],
  ['frame', 'Control Frame Display'],
  ['smooth', 'Smooth Display'],
];

function displayMenu(): void {
  const entries = DISPLAYS.map(([mode, label], i) => ({
    label,
    key: `Alt+${i + 1}`,
    check: formUI.display === mode,
    run: () => formUI.setDisplay(mode),
  }));
  openMenu(entries, innerWidth / 2 - 100, 120);
}

addCommands({
  form: { run: () => formEnter() },
  fm_finish: { form: true, run: formFinish },
  fm_display: { form: true, run: displayMenu },
  fm_edgepreview: { form: true, run: () => formUI.toggleEdgePreview() },

  fm_subdivide: tool(() => formUI.subdivideSel()),
  fm_uniform: tool(() => formUI.uniform()),
  fm_erase: tool(() => formUI.erase()),
  fm_bridge: tool(() => formUI.bridge()),
  fm_face: tool(() => formUI.makeFace()),
  fm_fillhole: tool(() => formUI.fillHole()),
  fm_crease: tool(() => formUI.crease(true)),
  fm_uncrease: tool(() => formUI.crease(false)),
  fm_ring: tool(() => formUI.selectRing()),
  fm_insertpoint: tool(() => formUI.insertPoint()),
  fm_unweld: tool(() => formUI.unweld()),
  fm_mergeedge: tool(() => formUI.mergeEdges()),
  fm_pull: tool(() => formUI.pull()),
  fm_straighten: tool(() => formUI.straighten()),
  fm_flatten: tool(() => formUI.flatten()),
  fm_smooth: tool(() => formUI.smooth()),
  fm_interpolate: tool(() => formUI.interpolate()),
  fm_match: tool(() => formUI.matchToModel()),
  fm_weld: tool(() => formUI.weld()),
  fm_repair: tool(() => formUI.repair()),
  fm_freeze: tool(() => formUI.freeze()),
  fm_unfreeze: tool(() => formUI.unfreeze()),
  fm_clearsym: tool(() => formUI.clearSymmetry()),
  fm_isosym: tool(() => formUI.clearSymmetry()),

  fm_thicken: command<{ t: number }>({
    form: true,
    defaults: () => ({ t: A.formFeature?.thicken || 2 }),
    fields: () => [
      info('Gives an open form (a surface) a wall thickness when it is finished.'),
      { ...length('t', 'Thickness'), otherwise: 0 },
    ],
    onOk({ values: { t } }) {
      if (t < 0) {
        toast('The thickness cannot be less than 0');
        return false;
      }
      A.formFeature!.thicken = t;
      markChanged();
      toast(`The form will be thickened ${t} mm at Finish Form`);
    },
  }),
});
