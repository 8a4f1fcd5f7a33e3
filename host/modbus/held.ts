// The bits that are on in a controller only because a button is held. The page turns them off itself;
// when it no longer can, they are written off from here, for as long as that takes.
import { type ModbusReply, isFinalRefusal } from '../../contract/modbus';
import { log } from '../log';
import { type Address, Connection } from './connection';
import { asRequest, type Request } from './frames';

const RETRY_MS = 500;
/** A linked page reads several times a second. One that is silent for this long cannot see a release either. */
const STALLED_MS = 2000;
/** A press without an answer may sit in a gateway, and be carried out after a release that came another way. */
const DOUBT_MS = 3000;

interface Press {
  request: Request;
  /** The controller has said that it is on. */
  taken: boolean;
  /** A write-off before this time is not the last. */
  doubtUntil: number;
  /** Its button is let go, or nobody can tell. */
  owed: boolean;
}

/** Whether `later` decides anew about the bit of that press. */
const replaces = (later: Request, { fc, addr, hold }: Request) =>
  later.fc === fc && later.addr === addr && (fc === 5 || later.hold === hold || !(later.values[0] & hold));

const pause = () => new Promise(done => setTimeout(done, RETRY_MS).unref());

export class HeldBits {
  private readonly presses = new Set<Press>();
  private watchdog?: NodeJS.Timeout;

  constructor(readonly address: Address) {}

  get any(): boolean {
    return this.presses.size > 0;
  }

  /** A press counts from the moment it is asked for: one without an answer may have arrived. */
  async follow(request: Request, connection: Connection): Promise<ModbusReply> {
    const earlier = [...this.presses].filter(press => replaces(request, press.request));
    for (const press of earlier) press.owed = false;
    const isPress = !!request.hold && (request.fc === 5 || request.fc === 6);
    const own = { request, taken: false, doubtUntil: 0, owed: false };
    if (isPress) this.presses.add(own);
    const reply = await connection.request(request);
    own.taken = reply.ok;
    if (isFinalRefusal(reply)) this.presses.delete(own);
    else if (!reply.ok && reply.exc === undefined) own.doubtUntil = Date.now() + DOUBT_MS;

    if (reply.ok) for (const press of earlier) this.presses.delete(press);
    // A dead socket stays open for minutes, while a new one may get through at once.
    else if (reply.timeout && [...this.presses].some(press => press.taken)) connection.end(reply.error!);
    else void this.insist(earlier, connection);

    clearTimeout(this.watchdog);
    if (this.any)
      this.watchdog = setTimeout(() => this.insist([...this.presses], connection), STALLED_MS).unref();
    return reply;
  }

  /** Writes these off for as long as the connection lasts: a busy controller takes it at a later try. */
  private async insist(presses: Press[], connection: Connection): Promise<void> {
    const mine = presses.filter(press => !press.owed);
    for (const press of mine) press.owed = true;
    const left = () => mine.filter(press => press.owed && this.presses.has(press));
    while (connection.isOpen && left().length) {
      const reply = await this.writeOff(connection, left());
      if (reply?.timeout) connection.end(reply.error!);
      else if (left().length) await pause();
    }
  }

  /** One try for each; answers with the reply that stopped it, if one did. */
  async writeOff(connection: Connection, presses = [...this.presses]): Promise<ModbusReply | undefined> {
    for (const press of presses) {
      const reply = await turnOff(press.request, connection);
      if (!reply.ok && reply.exc === undefined) return reply;
      if (isFinalRefusal(reply))
        log('modbus: a held bit could not be turned off', press.request.addr, reply.error);
      if (isFinalRefusal(reply) || (reply.ok && Date.now() >= press.doubtUntil)) this.presses.delete(press);
    }
  }

  /** Writes off over the last connection, and over new ones until it has worked. */
  async settle(last: Connection): Promise<void> {
    for (let connection = last; ; connection = new Connection(this.address)) {
      if (this.any && (await connection.opened).ok) await this.writeOff(connection);
      connection.end('closed');
      if (this.any && connection !== last) await pause();
      if (!this.any) return;
    }
  }
}

async function turnOff({ fc, addr, hold }: Request, connection: Connection): Promise<ModbusReply> {
  const write = (value: number) => connection.request(asRequest({ fc, addr, values: [value] }));
  if (fc === 5) return write(0);
  const read = await connection.request(asRequest({ fc: 3, addr, count: 1 }));
  return read.regs && read.regs[0] & hold ? write(read.regs[0] & ~hold) : read;
}
