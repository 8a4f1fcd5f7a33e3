// The bits that are on in a controller only because a button is held. The page turns them off itself;
// when it no longer can, they are written off from here, for as long as that takes.
import type { ModbusReply } from '../../contract/modbus';
import { log } from '../log';
import { type Address, Connection } from './connection';
import { asRequest, type Request } from './frames';

const RETRY_MS = 500;

export class HeldBits {
  /** The writes that turned them on. */
  private readonly presses = new Set<Request>();

  constructor(readonly address: Address) {}

  get any(): boolean {
    return this.presses.size > 0;
  }

  /** A press counts from the moment it is asked for: one without an answer may have arrived. */
  async follow(request: Request, connection: Connection): Promise<ModbusReply> {
    const { fc, addr, values, hold } = request;
    const released = [...this.presses].filter(
      press => press.fc === fc && press.addr === addr && !(fc === 5 ? values[0] : values[0] & press.hold),
    );
    if (hold && (fc === 5 || fc === 6)) this.presses.add(request);
    const reply = await connection.request(request);
    if (reply.exc !== undefined) this.presses.delete(request);
    if (reply.ok) for (const press of released) this.presses.delete(press);
    return reply;
  }

  /** One try for each. */
  async writeOff(connection: Connection): Promise<void> {
    for (const press of this.presses) {
      const reply = await turnOff(press, connection);
      if (!reply.ok && reply.exc === undefined) return;
      if (!reply.ok) log('modbus: a held bit could not be turned off', press.addr, reply.error);
      this.presses.delete(press);
    }
  }

  /** Writes off over the last connection, and over new ones until it has worked. */
  async settle(last: Connection): Promise<void> {
    for (let connection = last; ; connection = new Connection(this.address)) {
      if (this.any && (await connection.opened).ok) await this.writeOff(connection);
      connection.end('closed');
      if (this.any && connection !== last) await new Promise(done => setTimeout(done, RETRY_MS).unref());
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
