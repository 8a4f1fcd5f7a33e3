// One socket to a controller, with one request on the wire at a time. Every request gets an answer.
import { connect, type Socket } from 'node:net';
import type { ModbusAddress, ModbusReply } from '../../contract/modbus';
import { cutFrames, decode, encode, failure, type Request, refusal } from './frames';

const ANSWER_MS = 1500;
const MOST_QUEUED = 200;

export type Address = Required<ModbusAddress>;
export const NOT_CONNECTED: ModbusReply = { ...failure('Not connected'), gone: true };

interface Asked {
  request: Request;
  answer(reply: ModbusReply): void;
}

function whyNotConnected({ host, port }: Address, error: NodeJS.ErrnoException): string {
  if (error.code === 'ECONNREFUSED')
    return `${host} refused the connection on port ${port}: the Modbus TCP server is not switched on there.`;
  if (error.code === 'EHOSTUNREACH' || error.code === 'ENETUNREACH')
    return `${host} cannot be reached from this computer's network.`;
  return error.message;
}

export class Connection {
  readonly opened: Promise<ModbusReply>;
  private state: 'connecting' | 'open' | 'ended' = 'connecting';
  private readonly socket: Socket;
  private tellOpened!: (reply: ModbusReply) => void;
  private received: Buffer = Buffer.alloc(0);
  private transaction = 0;
  private waiting: Asked | null = null;
  private queue: Asked[] = [];
  /** For the connection to be made, later for the answer that is waited for. */
  private timer: NodeJS.Timeout;

  constructor(
    readonly address: Address,
    private readonly onEnd?: () => void,
  ) {
    const { host, port, timeout } = address;
    this.opened = new Promise(tell => (this.tellOpened = tell));
    const silent = `No answer from ${host}:${port}. Check the address, the network cable, and that the Modbus TCP server is switched on in easySoft.`;
    this.timer = setTimeout(() => this.end(silent), timeout);
    this.socket = connect({ host, port, noDelay: true }, () => {
      clearTimeout(this.timer);
      this.state = 'open';
      this.tellOpened({ ok: true, host, port });
    });
    this.socket.on('data', (bytes: Buffer) => this.receive(bytes));
    this.socket.on('error', error =>
      this.end(this.isOpen ? `The connection was lost: ${error.message}` : whyNotConnected(address, error)),
    );
    this.socket.on('close', () => this.end('The PLC closed the connection'));
  }

  get isOpen(): boolean {
    return this.state === 'open';
  }

  async request(request: Request): Promise<ModbusReply> {
    if (!this.isOpen) return NOT_CONNECTED;
    const refused = refusal(request) ?? (this.queue.length > MOST_QUEUED && 'Too many requests waiting');
    if (refused) return failure(refused);
    return new Promise(answer => {
      this.queue.push({ request, answer });
      this.sendNext();
    });
  }

  /** Gives up all requests; an open socket stays. */
  abandon(reason: string): void {
    clearTimeout(this.timer);
    for (const asked of [this.waiting, ...this.queue]) asked?.answer(failure(reason));
    [this.waiting, this.queue] = [null, []];
    if (this.state === 'connecting') this.end(reason);
  }

  end(reason: string): void {
    if (this.state === 'ended') return;
    const wasOpen = this.isOpen;
    this.state = 'ended';
    this.abandon(reason);
    this.tellOpened(failure(reason));
    // A reset also discards what the system would go on trying to deliver.
    if (wasOpen && !this.socket.destroyed && !this.socket.writableEnded) this.socket.resetAndDestroy();
    else this.socket.destroy();
    this.onEnd?.();
  }

  private sendNext(): void {
    while (!this.waiting && this.queue.length) {
      const asked = this.queue.shift()!;
      const { until } = asked.request;
      if (until && Date.now() > until) asked.answer(failure('It could not be sent in time'));
      else this.send(asked);
    }
  }

  private send(asked: Asked): void {
    this.waiting = asked;
    this.transaction = (this.transaction + 1) & 0xffff;
    this.timer = setTimeout(() => {
      const late = 'The PLC did not answer in time';
      // Behind a pulled cable it would be delivered whenever the cable is back: a START long after the press.
      if (asked.request.until) this.end(late);
      else this.answer({ ...failure(late), timeout: true });
    }, ANSWER_MS);
    this.socket.write(encode(this.transaction, this.address.unit, asked.request));
  }

  private answer(reply: ModbusReply): void {
    clearTimeout(this.timer);
    this.waiting!.answer(reply);
    this.waiting = null;
    this.sendNext();
  }

  private receive(bytes: Buffer): void {
    const { frames, rest } = cutFrames(Buffer.concat([this.received, bytes]));
    this.received = rest;
    for (const { transaction, pdu } of frames)
      if (this.waiting && transaction === this.transaction) this.answer(decode(this.waiting.request, pdu));
  }
}
