// What the operator does on a screen, on its way to the controller's markers: in order, none merged, and
// nothing else. Turning on is given up after a second; turning off never is.
import { isFinalRefusal } from '../../../contract/modbus';
import { wait } from '../../base/wait';
import type { TagNames } from '../controls';
import type { OperatorAction } from '../controls/screens';
import { type MarkerWrite, type PlcLink, POLL_MS } from './link';
import type { LinkRow, LinkTable } from './table';

const PATIENCE_MS = 1000;
/** A marker keeps each state for one cycle, so that the controller's program sees it; a slow cycle counts as this. */
const LONGEST_DWELL_MS = 200;

type Queued = MarkerWrite & LinkRow;

export class MarkerWriter {
  /** The operands that have been written. */
  readonly sent = new Set<string>();
  private writing: boolean;
  private closing = false;
  /** The markers as they were at the connect: those of the program in the controller. */
  private readonly markers: Map<string, LinkRow>;
  private readonly names: TagNames;
  private readonly held = new Map<string, LinkRow>();
  private readonly writtenAt = new Map<number, number>();
  private queue = Promise.resolve();

  constructor(
    private readonly link: PlcLink,
    private readonly tableNow: () => LinkTable,
    private readonly warn: (text: string) => void,
    wanted: boolean,
  ) {
    const { names, rows } = tableNow();
    this.names = names;
    this.markers = new Map(rows.M.map(row => [row.tag, row]));
    this.writing = false;
    if (wanted) this.beginWriting();
  }

  beginWriting(): void {
    this.writing = this.link.offKnown && !this.closing;
    if (!this.link.offKnown)
      this.link.notes.add(
        'Nothing is written while the numbering is assumed: a screen button could set the wrong marker.',
      );
  }

  get isWriting(): boolean {
    return this.writing;
  }

  operate(action: OperatorAction): void {
    const tag = this.names.fullOf(action.tag.trim().toUpperCase());
    if (action.kind === 'release') this.release(tag);
    if (action.kind === 'release' || action.kind === 'value') return;
    const row = this.markerOf(tag);
    if (!row) return;
    const momentary = action.kind === 'press';
    if (momentary) this.held.set(tag, row);
    if (action.kind === 'bit' && !action.on) this.push({ ...row, on: false });
    else this.push({ ...row, on: true, momentary, until: Date.now() + PATIENCE_MS });
  }

  /** What the controller has in the marker that a tag is sent to, if that is known. */
  markerState(tag: string): boolean | undefined {
    const row = this.markers.get(this.names.fullOf(tag));
    const value = row && this.link.values.M[row.n - 1];
    return value === undefined ? undefined : !!value;
  }

  /** Lets go of what is held, and takes nothing more. */
  endWriting(): void {
    this.writing = false;
    for (const tag of this.held.keys()) this.release(tag);
  }

  /** Before the connection is closed. What cannot be turned off at the first try is left to the host. */
  finish(): Promise<void> {
    this.endWriting();
    this.closing = true;
    return this.queue;
  }

  private markerOf(tag: string): LinkRow | undefined {
    if (!this.writing) return;
    const [then, now] = [this.markers.get(tag), this.tableNow().rows.M.find(row => row.tag === tag)];
    if (!then && !now)
      this.link.notes.add(`${tag} is not sent: it has no marker on the easyE4 Program Sheet.`);
    if (then?.op === now?.op) return then;
    const note = `${tag} is not sent: an edit has changed its marker. Enter the new program sheet in the PLC, then connect again.`;
    this.link.notes.add(note);
    this.warn(note);
  }

  private release(tag: string): void {
    const row = this.held.get(tag);
    if (row) this.push({ ...row, on: false });
    this.held.delete(tag);
  }

  private push(write: Queued): void {
    this.queue = this.queue.then(() => this.send(write));
  }

  private async send(write: Queued): Promise<void> {
    const { link } = this;
    const { n, op, tag, on, until = Infinity } = write;
    const dwell = Math.min(POLL_MS + link.lastMs, LONGEST_DWELL_MS);
    const early = (this.writtenAt.get(n) ?? -Infinity) + dwell - Date.now();
    if (early > 0) await wait(Math.min(early, dwell));
    if (Date.now() > until)
      return void this.warn(`${tag} was not sent to the PLC: it could not go out within a second.`);
    let reply = await link.writeMarker(write);
    // A controller that answers "busy" for long must not hold up a STOP behind this; the host goes on trying.
    const giveUp = Date.now() + PATIENCE_MS / 2;
    const mayPass = () => reply.exc === undefined || (!isFinalRefusal(reply) && Date.now() < giveUp);
    while (!reply.ok && !on && mayPass() && !link.gone && !this.closing) {
      await wait(POLL_MS);
      reply = await link.writeMarker(write);
    }
    this.writtenAt.set(n, Date.now());
    if (reply.ok) this.sent.add(op);
    else if (on) this.warn(`${tag} may not have reached the PLC: ${reply.error}`);
    else if (reply.exc === undefined || this.sent.has(op) || link.values.M[n - 1])
      this.warn(`${tag} (${op}) may still be on in the PLC: ${reply.error}`);
  }
}
