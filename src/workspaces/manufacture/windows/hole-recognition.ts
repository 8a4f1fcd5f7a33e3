// The window that turns the part's holes into drilling operations.
import { html } from 'lit-html';
import { openCommand } from '../../../app/commands';
import { orSay } from '../../../app/document/say';
import { row, table } from '../../../app/reports/report';
import { counted, drillingOps, type HoleGroup, holeGroups } from '../../../engine/cam/hole-groups';
import type { CamSetup } from '../../../engine/cam/types';
import { field, tick, ticked } from '../../../ui/form';
import { closeModal, toast } from '../../../ui/messages';
import { change, redraw } from '../changes';
import { camCtx, generated } from '../generation';
import { camTools, saveTools } from '../library';
import { camSetup, select } from '../state';
import { button, camWindow } from './frame';

async function drill(setup: CamSetup, groups: HoleGroup[], spot: boolean): Promise<void> {
  const { made, added } = drillingOps(groups, camTools(), spot);
  if (!made.length) {
    toast('Nothing was ticked');
    return;
  }
  if (added.length) saveTools([...camTools(), ...added]);
  change(() => {
    setup.ops.push(...made);
    select(setup, made.at(-1));
  });
  toast(
    `Made ${counted(made.length, 'operation')}${added.length ? ` and added ${counted(added.length, 'drill')} to the library` : ''}`,
  );
  if (await generated(setup, made)) redraw();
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
      `Ø${dia}`,
      through ? 'Through' : `${depth} mm`,
      tool ? `#${tool.n} ${tool.desc}` : html`<i>none: a Ø${dia} drill will be added to the library</i>`,
      deep ? 'Peck (deep hole)' : 'Drill',
    ]),
  );
  const make = () => {
    const [chosen, spot] = [groups.filter((_, i) => ticked(`holes${i}`)), ticked('spotFirst')];
    closeModal();
    void orSay(drill(setup, chosen, spot));
  };
  const total = groups.reduce((sum, { n }) => sum + n, 0);
  camWindow(
    'HOLE RECOGNITION',
    html`<p>Kelderon found <b>${counted(total, 'hole')}</b> in ${counted(groups.length, 'group')}. Untick any you do not want drilled.</p>
      ${table(['', 'Holes', 'Size', 'Depth', 'Drill', 'Cycle'], rows)}
      ${field('Spot drill every hole first', tick('spotFirst', true))}`,
    [button('Make the operations', make, 'primary'), button('Cancel', closeModal)],
  );
}
