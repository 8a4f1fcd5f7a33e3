// The window that turns the part's holes into drilling operations.
import { html } from 'lit-html';
import { openCommand } from '../../../app/commands';
import { orSay } from '../../../app/document/say';
import { row, table } from '../../../ui/table';
import { counted } from '../../../base/words';
import { drillingOps, holeGroups, sizesOf } from '../../../engine/cam/recognition/hole-groups';
import { form, tick, ticked } from '../../../ui/form';
import { toast } from '../../../ui/messages';
import { change, redraw } from '../changes';
import { camCtx, generated } from '../generation';
import { camTools, saveTools } from '../library';
import { camSetup, select } from '../state';

/** `skip` are the places of the groups to leave out. */
export async function holeRecognitionApply({ skip = [] as number[], spot = true } = {}) {
  const setup = camSetup();
  if (!setup) throw new Error('Create a setup first');
  const { made, added } = drillingOps(holeGroups(camCtx(setup)), camTools(), spot, skip);
  if (added.length) saveTools([...camTools(), ...added]);
  if (made.length)
    change(() => {
      setup.ops.push(...made);
      select(setup, made.at(-1));
    });
  const more = added.length ? ` and added ${counted(added.length, 'drill')} to the library` : '';
  toast(made.length ? `Made ${counted(made.length, 'operation')}${more}` : 'Nothing was ticked');
  if (await generated(setup, made)) redraw();
  return { made, added };
}

export function holeRecognition(): void {
  const setup = camSetup();
  if (!setup) {
    toast('Create a setup first');
    openCommand('mfg_setup');
    return;
  }
  const groups = holeGroups(camCtx(setup));
  if (!groups.length)
    throw new Error('No round holes drilled straight down (along Z) were found on this part');
  const rows = groups.map(({ n, dia, through, depth, tool, deep }, i) =>
    row([
      tick(`holes${i}`, true),
      n,
      sizesOf(dia, tool),
      through ? 'Through' : `${depth} mm`,
      tool ? `#${tool.n} ${tool.desc}` : html`<i>none: a Ø${dia} drill will be added to the library</i>`,
      deep ? 'Peck (deep hole)' : 'Drill',
    ]),
  );
  const make = () => {
    const [skip, spot] = [[...groups.keys()].filter(i => !ticked(`holes${i}`)), ticked('spotFirst')];
    void orSay(holeRecognitionApply({ skip, spot }));
  };
  const total = groups.reduce((sum, { n }) => sum + n, 0);
  form(
    'HOLE RECOGNITION',
    html`<p>Kelderon found <b>${counted(total, 'hole')}</b> in ${counted(groups.length, 'group')}. Untick any you do not want drilled.</p>
      ${table(['', 'Holes', 'Size', 'Depth', 'Drill', 'Cycle'], rows)}
      <p><label class="check">${tick('spotFirst', true)}Spot drill every hole first</label></p>`,
    make,
    'Make the operations',
    { style: 'scroll cam-window' },
  );
}
