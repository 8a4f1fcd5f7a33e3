// The window that asks where the controller is, and what may be done with it.
import { html, nothing } from 'lit-html';
import { readStore, tryStore } from '../../../app/shell/store';
import { field, textBox, tick, ticked, typed } from '../../../ui/form';
import { closeModal, modal, toast } from '../../../ui/messages';
import { fieldsReady, numberField, numberIn } from '../../../ui/number-field';
import { confirmSheet, ctPlcConnect, plcTransport } from './session';

const STORE = 'kn.plc';

const danger = (lead: string, words: string) => html`<p class="bad" role="alert"><b>${lead}</b> ${words}</p>`;

/**
 * The window's state lives in this call's variables, and draw renders all of it again after each
 * change. Opening it anew therefore starts with writing off, while the address comes back from the
 * store.
 */
export function connectDialog(): void {
  // No address is guessed: it could be another machine.
  const host = readStore('host', STORE) ?? '';
  // Asked once, when the window opens. Without a transport the Connect button stays disabled and
  // the reason is shown above the fields.
  const reachable = !!plcTransport();
  let [writing, busy] = [false, false];

  // Runs one attempt from checked fields to a closed window. The options are gathered before the
  // redraw disables the fields, so the attempt keeps the values it began with.
  async function connect(): Promise<void> {
    // This input stands for the window itself: once it has left the page, the window is gone. The
    // session gets the same test as a callback, so it can tell during the attempt that nobody is
    // waiting any more.
    const box = document.getElementById('plc-host')!;
    if (!fieldsReady(box.closest('.modal')!)) return;
    const opts = {
      host: typed('plc-host').trim(),
      port: numberIn('plc-port'),
      inputs: ticked('plc-inputs'),
      write: writing,
    };
    busy = true;
    draw();
    // Resolves to a message on failure and to something falsy on success.
    const failure = await ctPlcConnect(opts, () => box.isConnected);
    busy = false;
    // After a cancelled wait there must be no message, no stored address and no closing of a
    // window that may have been opened since.
    if (!box.isConnected) return;
    // A failure redraws with busy off, which enables the fields and the button for another try.
    if (failure) {
      toast(failure, 'err');
      draw();
    } else {
      // Only an address that answered is remembered, so a mistyped one is not offered next time.
      tryStore('host', opts.host, STORE);
      closeModal();
      void confirmSheet();
    }
  }

  // Change events bubble up from every field, so this also runs for the address or the port; it
  // simply reads the tick again and redraws. That is how the warning appears as soon as the box is
  // ticked.
  function onChange(): void {
    writing = ticked('plc-write');
    draw();
  }

  const draw = () =>
    modal(
      'CONNECT TO A REAL easyE4',
      html`
        <div class="mbody plc-connect" @change=${onChange}>
          ${reachable ? nothing : danger('This needs the Kelderon desktop app.', 'A web page is not allowed to talk to a PLC.')}
          <fieldset ?disabled=${busy}>
            ${field('PLC network address', textBox('plc-host', host))}
            ${field('Port', numberField('plc-port', 502, { whole: true, least: 1, most: 65_535 }))}
            ${field('Real inputs drive the simulator', tick('plc-inputs', true))}
            ${field('Screen buttons set markers on the PLC', tick('plc-write'))}
          </fieldset>
          ${writing ? danger('This changes memory in a running PLC.', 'A marker your screen switches on can start a real machine. Only tick this when nobody can be hurt by what the outputs drive, and a real stop button is within reach.') : nothing}
          <p class="dim">
            <b>Before the first time</b>, in easySoft 8: open the Project view, pick the easyE4, open the <b>Modbus Server</b>
            tab, switch the Modbus TCP server on and tick the data it may give out. Send the project to the easyE4. This
            computer and the easyE4 must be on the same network; the address is on the easyE4's display under Information.
          </p>
          <p class="dim">
            Kelderon only <b>watches</b> the PLC unless you tick the second box: it never changes the program, the outputs
            or RUN/STOP. Tags are matched to I, Q and M the same way as the easyE4 Program Sheet.
          </p>
        </div>
        <footer class="mfoot">
          <button class="btn primary" ?disabled=${busy || !reachable} @click=${connect}>${busy ? 'Connecting…' : 'Connect'}</button>
          <button class="btn" @click=${closeModal}>Cancel</button>
        </footer>`,
      'form',
    );
  draw();
  // The input exists only after the first draw. Selecting its text lets typing replace the
  // remembered address.
  document.querySelector<HTMLInputElement>('#plc-host')!.select();
}
