// Talking to an easyE4: learning how it numbers its registers, reading it, and writing one marker.
import { isFinalRefusal, type ModbusReply, type ModbusRequest } from '../../../contract/modbus';
import { clamp } from '../../base/numbers';

/** From the end of one cycle of reading to the start of the next. */
export const POLL_MS = 120;
/** What was read longer ago than this no longer tells how things are. */
export const STALE_MS = 2000;
/** Marker n and marker word n are register 1000 + n. */
const MARKERS = 1000;

const GROUPS = {
  I: 'inputs (tick "read I/O" for Modbus in easySoft)',
  Q: 'outputs (tick "read I/O" for Modbus in easySoft)',
  M: 'markers (release a marker range for Modbus in easySoft)',
  IA: 'analog inputs',
};
export type Group = keyof typeof GROUPS;

const NO_CLOCK =
  'Could not read the PLC clock, so the register numbering is assumed (Eaton standard). If the values look shifted by one, tick "clock data" for Modbus in easySoft and connect again.';

const within = (value: number, low: number, high: number) => value >= low && value <= high;

function plausibleClock(regs: number[] = []): boolean {
  const [second, minute, hour, day, month, year] = regs;
  const isYear = within(year, 2015, 2099) || within(year, 15, 99);
  return (
    regs.length === 6 &&
    second < 60 &&
    minute < 60 &&
    hour < 24 &&
    within(day, 1, 31) &&
    within(month, 1, 12) &&
    isYear
  );
}

const refused = (reply: ModbusReply) => reply.exc !== undefined;

export interface MarkerWrite {
  n: number;
  on: boolean;
  /** Only while a button is held. */
  momentary?: boolean;
  /** Not to be sent after this time. */
  until?: number;
}

export class PlcLink {
  /** From a register's number to its address. */
  off = -1;
  offKnown = false;
  /** The host says that the connection no longer exists. */
  gone = false;
  /** A group that the controller refuses is not asked for again. */
  readonly has = { I: true, Q: true, M: true, IA: true };
  /** Bits as 0 and 1. */
  readonly values: Record<Group, number[]> = { I: [], Q: [], M: [], IA: [] };
  readonly notes = new Set<string>();
  lastMs = 0;
  lastError = '';
  private mFC = 2;
  /** Whether markers are written as whole words; undefined until the user has been asked. */
  private byWord: boolean | undefined;
  /** On a clock that nobody can set back: old values would count as fresh for as long. */
  private readonly readAt: Partial<Record<Group, number>> = {};

  constructor(
    private readonly transport: (request: ModbusRequest) => Promise<ModbusReply | undefined>,
    /** Asks the user whether the fifteen other markers of a word may be written with the one that is meant. */
    private readonly mayWriteWords: () => Promise<boolean>,
  ) {}

  private async request(request: ModbusRequest): Promise<ModbusReply> {
    try {
      const reply = (await this.transport(request)) ?? { ok: false };
      if (reply.gone) this.gone = true;
      return reply.ok ? reply : { ...reply, error: reply.error || 'no answer' };
    } catch (error) {
      return { ok: false, error: (error as Error).message };
    }
  }

  /** Whether it answers like a Modbus server at all. Its clock is at register 5000, which tells the numbering. */
  async connect(): Promise<boolean> {
    const replies: ModbusReply[] = [];
    for (const off of [-1, 0]) {
      const reply = await this.request({ fc: 3, addr: 5000 + off, count: 6 });
      if (plausibleClock(reply.regs)) {
        [this.off, this.offKnown] = [off, true];
        return true;
      }
      replies.push(reply);
    }
    this.notes.add(NO_CLOCK);
    const answered = !this.gone && replies.some(reply => reply.ok || refused(reply));
    if (!answered) this.lastError = replies.find(reply => reply.error)!.error!;
    return answered;
  }

  isFresh(group: Group): boolean {
    return performance.now() - (this.readAt[group] ?? -Infinity) <= STALE_MS;
  }

  private async read(group: Group, maxM: number): Promise<ModbusReply> {
    const markers = [this.mFC, MARKERS + 1, clamp(16 * Math.ceil(maxM / 16), 16, 512)];
    const [fc, register, count] = { I: [2, 1, 8], Q: [1, 1, 4], M: markers, IA: [4, 1, 4] }[group];
    const reply = await this.request({ fc, addr: register + this.off, count });
    if (group !== 'M' || fc !== 2 || !refused(reply)) return reply;
    this.mFC = 1;
    return this.read(group, maxM);
  }

  /** One cycle of reading, of the markers up to `maxM`. */
  async poll(maxM: number): Promise<void> {
    const start = Date.now();
    let [failure, anyRead] = ['', false];
    for (const group of Object.keys(GROUPS) as Group[]) {
      if (!this.has[group]) continue;
      const reply = await this.read(group, maxM);
      if (reply.ok) {
        this.values[group] = (reply.bits ?? reply.regs ?? []).map(Number);
        this.readAt[group] = performance.now();
        anyRead = true;
      } else if (refused(reply)) {
        this.has[group] = false;
        this.notes.add(`The PLC will not give its ${GROUPS[group]}: ${reply.error}.`);
      } else this.lastError = failure = reply.error!;
    }
    this.lastMs = Date.now() - start;
    if (anyRead) this.lastError = failure;
  }

  async writeMarker(write: MarkerWrite): Promise<ModbusReply> {
    let reply = await (this.byWord ? this.writeWord(write) : this.writeCoil(write));
    // No question may stand between a marker and its release, unless there is no other way.
    const isRefused = write.on ? refused : isFinalRefusal;
    if (isRefused(reply) && this.byWord === undefined) {
      this.byWord = await this.mayWriteWords();
      if (this.byWord) reply = await this.writeWord(write);
    }
    if (isRefused(reply))
      this.notes.add(
        `The PLC will not let Kelderon change markers: ${reply.error}. Release the marker range for writing in easySoft.`,
      );
    if (!reply.ok) this.lastError = reply.error!;
    return reply;
  }

  private writeCoil({ n, on, momentary, until }: MarkerWrite): Promise<ModbusReply> {
    const hold = momentary ? 1 : 0;
    return this.request({ fc: 5, addr: MARKERS + n + this.off, values: [Number(on)], until, hold });
  }

  private async writeWord({ n, on, momentary, until }: MarkerWrite): Promise<ModbusReply> {
    const [addr, bit] = [MARKERS + Math.ceil(n / 16) + this.off, 1 << ((n - 1) % 16)];
    const read = await this.request({ fc: 3, addr, count: 1 });
    if (!read.regs) return read;
    const values = [on ? read.regs[0] | bit : read.regs[0] & ~bit];
    return this.request({ fc: 6, addr, values, until, hold: momentary ? bit : 0 });
  }
}
