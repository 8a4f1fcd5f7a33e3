// The windows I/O ADDRESSES and DEVICE LIST.
import { html, nothing } from 'lit-html';
import { row, table } from '../../../ui/table';
import {
  autoAssignIO,
  deviceList,
  type IoAssignment,
  IO_SCHEMES,
  ioList,
  ioSchemeOf,
  partsOf,
  withoutInput,
  withoutInputText,
} from '../../../engine/controls';
import { choice, typed } from '../../../ui/form';
import { modal, toast } from '../../../ui/messages';
import { ui } from '../core';

/**
 * The snapshot comes before the addresses change, so one undo takes the whole assignment back. The
 * controller is read from the list while the window is still open; ctIO then draws the window
 * again with the new addresses and the devices that moved.
 */
function autoAssign(): void {
  ui.snap();
  const { inputs, outputs, overIn, overOut, moved } = autoAssignIO(ui.proj, typed('ct-scheme'));
  ui.refresh();
  ctIO(moved);
  // With 2 inputs and 1 output left over the message speaks of 3; with none it leaves that part
  // out.
  const over = overIn + overOut;
  toast(
    `Assigned ${inputs} inputs and ${outputs} outputs${over ? ` — ${over} didn't fit on the controller (left blank)` : ''}`,
  );
}

/** `moved` are the devices that Auto-assign has just given another address. */
export function ctIO(moved: IoAssignment['moved'] = []): void {
  // A device that lost its address has an empty `to`, which would leave the arrow pointing at
  // nothing.
  const changes = moved.map(({ tag, from, to }) => `${tag}: ${from} → ${to || 'none'}`);
  const schemes = Object.entries(IO_SCHEMES).map(([key, { name }]): [string, string] => [key, name]);
  // Worked out at each opening, so this caution shows without Auto-assign too.
  const open = withoutInput(ui.proj, partsOf(ui.proj));
  const points = ioList(ui.proj).map(({ addr, name, desc, line }) =>
    row([html`<b>${addr}</b>`, name, desc, line]),
  );
  modal(
    'I/O ADDRESSES',
    html`
      <div class="mbody ct-list">
        <div class="ct-scheme">
          <label for="ct-scheme">Controller</label>${choice('ct-scheme', schemes, ioSchemeOf(ui.proj))}
          <button class="btn primary" @click=${autoAssign}>Auto-assign</button>
        </div>
        <p class="dim">Auto-assign gives every field input (pushbuttons, switches, overloads) an input point and every real output (starters, lights, solenoids, horns) an output point, in the order they appear. Relay coils (CR) stay internal. You can type any address in an instruction's properties.</p>
        ${moved.length ? html`<p class="caution" role="status">These devices have another address now. Change the panel and the controller's program with them: <b>${changes.join(', ')}</b></p>` : nothing}
        ${open.length ? html`<p class="caution" role="status">${withoutInputText(open)}.</p>` : nothing}
        <div class="scroll" style="max-height: 46vh">
          ${table(['Address', 'Tag', 'Description', 'Line'], points, 'No addresses yet. Pick a controller and press Auto-assign.')}
        </div>
      </div>`,
  );
}

/**
 * Only shows what deviceList finds and changes nothing. The line numbers of a device share one
 * cell: 100 and 102 become "100, 102".
 */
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
