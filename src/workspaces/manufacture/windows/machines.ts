// The machine check and the Machine Library.
import { html } from 'lit-html';
import { row, table } from '../../../ui/table';
import { roundTo } from '../../../base/numbers';
import { counted } from '../../../base/words';
import { axesOf, MACHINES, machineCheck, machineFor } from '../../../engine/cam/machines';
import { dialectOf } from '../../../engine/cam/post/dialects';
import { boxSize } from '../../../engine/cam/records';
import { fmtTime } from '../../../engine/cam/setup-sheet';
import { heldTo, speedsFor, toolOf } from '../../../engine/cam/tools';
import type { CamMachine, CamSetup } from '../../../engine/cam/types';
import { CLOSE, choice, field, liveWindow } from '../../../ui/form';
import { closeModal, toast } from '../../../ui/messages';
import { change } from '../changes';
import { camCtx, generated, invalidate } from '../generation';
import { camTools, keepPostChoice } from '../library';
import { camSetup } from '../state';
import { verdict } from './frame';

export async function machineSimulation(): Promise<void> {
  const setup = camSetup();
  if (!setup) throw new Error('Create a setup first');
  if (!(await generated(setup, setup.ops))) return;
  if (!setup.ops.some(op => !op.suppressed && op.toolpath))
    throw new Error('There are no generated toolpaths to check');
  showCheck(setup, machineFor(setup));
}

const listed = (heading: string, texts: string[]) =>
  texts.length ? html`<h3>${heading}</h3><ul>${texts.map(text => html`<li>${text}</li>`)}</ul>` : '';

function showCheck(setup: CamSetup, machine: CamMachine): void {
  const ops = setup.ops.filter(op => !op.suppressed && op.toolpath);
  const { fits, rpm, kind, axes, moves, minutes } = machineCheck(setup, ops, camCtx(setup), machine);
  const fitting = rpm.length
    ? 'It fits, but check the spindle speeds below.'
    : 'This program fits the machine.';
  const rows = axes.map(({ axis, need, from, to, travel, ok }) =>
    row([axis, `${need} mm (${from} to ${to})`, `${travel} mm`, verdict(ok, ok ? 'Fits' : 'Too far')]),
  );
  const choose = (id: string) => showCheck(setup, MACHINES.find(one => one.id === id) ?? machine);
  const choices = MACHINES.includes(machine) ? MACHINES : [...MACHINES, machine];
  const use = () => {
    change(
      () =>
        (setup.machine = {
          ...setup.machine,
          kind: undefined,
          axes: undefined,
          rapid: undefined,
          ...machine,
        }),
    );
    toast(`${machine.name} is now this setup's machine`);
    closeModal();
  };
  liveWindow(
    'MACHINE SIMULATION',
    'cam-window',
    html`${field(
      'Machine',
      choice(
        { label: 'Machine' },
        choices.map(({ id, name }) => [id, name]),
        machine.id,
        choose,
      ),
    )}
      <p>${verdict(fits && !rpm.length, fits ? fitting : 'This program does not fit the machine as it stands.')}
        ${counted(ops.length, 'operation')}, ${moves} moves, about ${fmtTime(minutes)} at this machine's speeds.</p>
      ${table(['Axis', 'The program needs', 'The machine has', ''], rows)}
      ${listed('Wrong kind of machine', kind)}
      ${listed(
        'Spindle speed',
        rpm.map(
          ({ op, asked, max }) =>
            `${op} asks for ${asked} rpm; this machine tops out at ${max}. The posted program is held to ${max}, and its feeds go down with it.`,
        ),
      )}
      <p class="dim">This checks reach, speed and the kind of machine. It does not check the tool holder or fixtures against the part: watch the first run.</p>`,
    [CLOSE, ['Use this machine for the setup', use]],
  );
}

function useMachine(setup: CamSetup, machine: CamMachine): void {
  const size = boxSize(camCtx(setup).stock);
  const tooBig = axesOf(machine).some(i => size[i] > machine.travel[i]);
  const capped = setup.ops.filter(({ rpm }) => machine.rpm > 0 && (rpm ?? 0) > machine.rpm);
  change(() => {
    setup.machine = structuredClone(machine);
    for (const op of capped) {
      const { rpm, feed, plunge } = heldTo(machine.rpm, speedsFor(op, toolOf(op, camTools())));
      Object.assign(op, { rpm, feed: roundTo(feed, 1), plunge: roundTo(plunge, 1) });
    }
    // Their times change with the feeds.
    invalidate(capped);
  });
  keepPostChoice({ post: machine.post });
  const speeds = capped.length
    ? `, ${counted(capped.length, 'spindle speed')} capped at ${machine.rpm}, and the feeds lowered with ${capped.length > 1 ? 'them' : 'it'}`
    : '';
  const warning = tooBig
    ? ` — the stock (${size.map(Math.round).join(' × ')} mm) is bigger than this machine's travel`
    : '';
  toast(`${machine.name} set for ${setup.name}${speeds}${warning}`, tooBig ? 'err' : '');
  machineLibraryModal();
}

export function machineLibraryModal(): void {
  const setup = camSetup();
  const rows = MACHINES.map(machine =>
    row([
      html`<b>${machine.name}</b>`,
      `${machine.travel.join(' × ')} mm`,
      machine.rpm,
      dialectOf(machine.post).name,
      setup?.machine?.id === machine.id
        ? verdict(true, 'In use')
        : html`<button class="btn" ?disabled=${!setup} @click=${() => useMachine(setup!, machine)}>Use</button>`,
    ]),
  );
  liveWindow(
    'Machine Library',
    'cam-window',
    html`<p>Pick the machine for ${setup ? html`<b>${setup.name}</b>` : 'your setup (create a Setup first)'}. Kelderon checks that the stock fits its travel, caps spindle speeds and uses its post.</p>
      ${table(['Machine', 'Travel X × Y × Z', 'Max RPM', 'Post', ''], rows)}`,
  );
}
