// The windows I/O ADDRESSES and DEVICE LIST.
import { html } from 'lit-html';
import { row, table } from '../../../app/reports/report';
import { autoAssignIO, deviceList, IO_SCHEMES, ioList } from '../../../engine/controls';
import { choice, typed } from '../../../ui/form';
import { modal, toast } from '../../../ui/messages';
import { ui } from '../core';

function autoAssign(): void {
  ui.snap();
  const { inputs, outputs, overIn, overOut } = autoAssignIO(ui.proj, typed('ct-scheme'));
  ui.refresh();
  ctIO();
  const over = overIn + overOut;
  toast(
    `Assigned ${inputs} inputs and ${outputs} outputs${over ? ` — ${over} didn't fit on the controller (left blank)` : ''}`,
  );
}

export function ctIO(): void {
  const schemes = Object.entries(IO_SCHEMES).map(([key, { name }]): [string, string] => [key, name]);
  const points = ioList(ui.proj).map(({ addr, tag, desc, line }) =>
    row([html`<b>${addr}</b>`, tag, desc, line]),
  );
  modal(
    'I/O ADDRESSES',
    html`
      <div class="mbody ct-list">
        <div class="ct-scheme">
          <label for="ct-scheme">Controller</label>${choice('ct-scheme', schemes, ui.proj.ioScheme)}
          <button class="btn primary" @click=${autoAssign}>Auto-assign</button>
        </div>
        <p class="dim">Auto-assign gives every field input (pushbuttons, switches, overloads) an input point and every real output (starters, lights, solenoids, horns) an output point, in the order they appear. Relay coils (CR) stay internal. You can type any address in an instruction's properties.</p>
        <div class="scroll" style="max-height: 46vh">
          ${table(['Address', 'Tag', 'Description', 'Line'], points, 'No addresses yet. Pick a controller and press Auto-assign.')}
        </div>
      </div>`,
  );
}

export function ctBom(): void {
  const devices = deviceList(ui.proj).map(({ tag, type, desc, addr, lines }) =>
    row([html`<b>${tag}</b>`, type, desc, addr, lines.join(', ')]),
  );
  modal(
    'DEVICE LIST',
    html`
      <div class="mbody ct-list scroll" style="max-height: 60vh">
        ${table(['Tag', 'Instruction / device', 'Description', 'I/O', 'Lines'], devices, 'No devices yet')}
      </div>`,
  );
}
