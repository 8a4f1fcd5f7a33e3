// The one open link to a controller: connecting, the cycle of reading, and closing.
import type { ModbusAddress, ModbusReply, ModbusRequest } from '../../../../contract/modbus';
import { drawBrowser } from '../../../app/document/hooks';
import { A } from '../../../app/state';
import { hook } from '../../../base/hook';
import { wait } from '../../../base/wait';
import { html } from 'lit-html';
import {
  confirmMarkers,
  type LinkTable,
  linkTable,
  MarkerWriter,
  markerChanges,
  PlcLink,
  POLL_MS,
} from '../../../engine/plclink';
import { choose, confirmWindow, toast } from '../../../ui/messages';
import { ui } from '../core';

export interface Transport {
  open(address: ModbusAddress): Promise<ModbusReply>;
  req(request: ModbusRequest): Promise<ModbusReply>;
  close(): unknown;
}

declare global {
  /** Stands in for the host's Modbus client. */
  var __plcTransport: Transport | undefined;
}

export function plcTransport(): Transport | undefined {
  const host = globalThis.kelderonHost;
  return (
    globalThis.__plcTransport ??
    (host && { open: host.modbusOpen, req: host.modbusReq, close: host.modbusClose })
  );
}

export interface LiveLinkOptions {
  host: string;
  port: number;
  /** Real inputs drive the simulator. */
  inputs: boolean;
  /** Screen buttons set markers. */
  write: boolean;
}

export interface LiveLink {
  opts: LiveLinkOptions;
  link: PlcLink;
  writer: MarkerWriter;
  transport: Transport;
}

export let plc: LiveLink | null = null;
export const drawLink = hook((): void => undefined);

/** Connects and closes take turns: the host has one connection for the window, and a late close would end the next. */
let turn: Promise<unknown> = Promise.resolve();
function inTurn<T>(step: () => Promise<T>): Promise<T> {
  const done = turn.then(step);
  turn = done;
  return done;
}

/** Reading `ui.proj` would give a project to a design that has none. */
export const tableNow = (): LinkTable => (A.controls ? ui.cached(linkTable) : linkTable(null));

const YES = 'Yes, send the buttons';
const NOT_CONFIRMED =
  'Screen buttons are not sent: the PLC may not have this program sheet. Enter it there, then connect again.';

const mayWriteWords = () =>
  confirmWindow(
    'WRITE WHOLE MARKER WORDS?',
    'The PLC does not take single markers. Kelderon can read the word that holds a marker and write it back changed. That also rewrites its 15 neighbours with what was read a moment before, and so can undo what the PLC’s program has just done to them. If you agree, press the button again.',
    'Write words',
    'Do not write',
  );

async function hangUp(transport: Transport): Promise<void> {
  try {
    await transport.close();
  } catch (error) {
    console.warn('The controller link was not closed:', error);
  }
}

async function reach(transport: Transport, { host, port }: LiveLinkOptions): Promise<PlcLink | string> {
  try {
    const opened = await transport.open({ host, port, unit: 1 });
    if (!opened?.ok) return opened?.error || 'Could not connect';
  } catch {
    return 'This copy of Kelderon is too old for the live link. Install the newest version from the download page.';
  }
  const link = new PlcLink(request => transport.req(request), mayWriteWords);
  if (await link.connect()) return link;
  await hangUp(transport);
  return `${host} answered, but not like an easyE4 Modbus server (${link.lastError || 'no data'}). Check the Modbus Server tab in easySoft.`;
}

/** Answers why it failed, or "". `stillWanted` is asked once the controller has answered. */
export const ctPlcConnect = (opts: LiveLinkOptions, stillWanted = () => true): Promise<string> =>
  inTurn(async () => {
    const transport = plcTransport();
    if (!transport) return 'This needs the Kelderon desktop app';
    const link = await reach(transport, opts);
    if (typeof link === 'string') return link;
    if (!stillWanted()) return hangUp(transport).then(() => 'The connection was cancelled');
    const doubtful = opts.write && markerChanges(ui.proj).length > 0;
    const writer = new MarkerWriter(
      link,
      () => linkTable(A.controls),
      text => toast(text, 'err'),
      opts.write && !doubtful,
    );
    if (doubtful) link.notes.add(NOT_CONFIRMED);
    ui.proj.linkInv ??= {};
    plc = { opts, link, writer, transport };
    void pollLoop(plc);
    // Room for the panel. Not given back when the link is lost: buttons must not move under a hand.
    if (ui.surface.autoFit) ui.fit();
    drawBrowser();
    const run = opts.inputs ? '. Press Run: its real inputs now drive the simulator.' : '';
    toast(`Connected to the easyE4 at ${opts.host}${run}`);
    return '';
  });

/** Asks whether the controller has this program sheet, where a button could set another device's marker. */
export async function confirmSheet(): Promise<void> {
  const [live, changes] = [plc, markerChanges(ui.proj)];
  if (!live?.opts.write || !changes.length) return;
  const first = !ui.proj.linkMarkers;
  const text = html`
    <p>
      ${first ? 'Screen buttons will set these markers of the program in the PLC:' : 'The program sheet has changed since buttons were last sent. These markers are new:'}
    </p>
    <ul class="scroll plc-markers">${changes.map(change => html`<li>${change}</li>`)}</ul>
    <p>
      If the PLC still has another program, a button can start the wrong machine. Compare them with the easyE4 Program
      Sheet that was entered.
    </p>`;
  // Enter, pressed once too often, must not be a yes.
  const answer = await choose('IS THIS PROGRAM SHEET IN THE PLC?', text, 'No, only watch', YES);
  if (answer !== YES || plc !== live) return;
  confirmMarkers(ui.proj);
  ui.changed();
  live.link.notes.delete(NOT_CONFIRMED);
  live.writer.beginWriting();
  drawLink();
}

async function pollLoop(live: LiveLink): Promise<void> {
  // A cycle without answers takes seconds, and what goes stale meanwhile has to show.
  const clock = setInterval(drawLink, 250);
  while (plc === live) {
    await live.link.poll(tableNow().maxM);
    if (plc === live && live.link.gone) {
      toast('The connection to the easyE4 was lost', 'err');
      ctPlcStop();
    }
    drawLink();
    await wait(POLL_MS);
  }
  clearInterval(clock);
}

export function ctPlcStop(): void {
  if (!plc) return;
  const { writer, transport } = plc;
  plc = null;
  const released = writer.finish();
  void inTurn(() => released.then(() => hangUp(transport)));
  drawLink();
  drawBrowser();
}
