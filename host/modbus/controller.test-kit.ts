// A stand-in for an easyE4 on the network. Writing is never tried on a real controller.
import { type AddressInfo, createServer, type Socket } from 'node:net';

const CLOCK = [30, 15, 12, 24, 6, 2026];
const FIRST_MARKER = 1001;

export class FakeController {
  /** The address of its clock: 4999 where register 1 is address 0, 5000 where it is 1, null for none. */
  clockAt: number | null = 4999;
  /** Function codes that it does not allow on markers. */
  refuses: number[] = [];
  /** So many writes are answered with "busy", and not carried out. */
  busy = 0;
  /** It takes requests, carries them out, and answers through this; the default answers at once. */
  deliver = (frame: Buffer, socket: Socket): unknown => socket.write(frame);
  inputs = Array<boolean>(8).fill(false);
  outputs = Array<boolean>(4).fill(false);
  analog = [0, 1023, 2048, 4095];
  /** The numbers of the markers that are on. */
  readonly markers = new Set<number>();
  readonly requests: Buffer[] = [];
  /** "code address value", the value in four hexadecimal digits. */
  readonly writes: string[] = [];
  readonly sockets = new Set<Socket>();
  port = 0;
  private readonly server = createServer(socket => this.serve(socket));

  /** After `stop`, on the same port again. */
  async start(): Promise<this> {
    await new Promise<void>(done => this.server.listen(this.port, '127.0.0.1', done));
    this.port = (this.server.address() as AddressInfo).port;
    return this;
  }

  cut(): void {
    for (const socket of this.sockets) socket.destroy();
  }

  async stop(): Promise<void> {
    this.cut();
    await new Promise(done => this.server.close(done));
  }

  private serve(socket: Socket): void {
    this.sockets.add(socket.setNoDelay());
    socket.on('close', () => this.sockets.delete(socket));
    socket.on('error', () => socket.destroy());
    let bytes = Buffer.alloc(0);
    socket.on('data', (more: Buffer) => {
      bytes = Buffer.concat([bytes, more]);
      while (bytes.length >= 6 && bytes.length >= 6 + bytes.readUInt16BE(4)) {
        const frame = bytes.subarray(0, 6 + bytes.readUInt16BE(4));
        bytes = bytes.subarray(frame.length);
        this.requests.push(frame);
        const pdu = this.carryOut(frame[7], frame.readUInt16BE(8), frame.readUInt16BE(10));
        this.deliver(Buffer.from([...frame.subarray(0, 4), 0, pdu.length + 1, frame[6], ...pdu]), socket);
      }
    });
  }

  private mark(n: number, on: unknown): void {
    if (on) this.markers.add(n);
    else this.markers.delete(n);
  }

  /** `value` is the count of a read. */
  private carryOut(fc: number, addr: number, value: number): number[] {
    const register = this.clockAt === 5000 ? addr : addr + 1;
    const marker = register - FIRST_MARKER + 1;
    const inWord = Array.from({ length: 16 }, (_, bit) => 16 * (marker - 1) + bit + 1);
    const words = (values: number[]) => [fc, 2 * values.length, ...values.flatMap(v => [v >> 8, v & 255])];
    const number = (flags: boolean[]) => flags.reduce((sum, on, bit) => sum + (Number(on) << bit), 0);
    const bits = (isOn: (i: number) => boolean) => {
      const flags = Array.from({ length: value }, (_, i) => isOn(i));
      const data = Array.from({ length: Math.ceil(value / 8) }, (_, k) =>
        number(flags.slice(8 * k, 8 * k + 8)),
      );
      return [fc, data.length, ...data];
    };
    if (fc === 3 && addr === this.clockAt) return words(CLOCK);
    if (register === 1 && fc <= 2) return bits(i => (fc === 2 ? this.inputs : this.outputs)[i]);
    if (register === 1 && fc === 4) return words(this.analog);
    if (marker < 1 || marker > 512 || fc > 6 || this.refuses.includes(fc)) return [fc | 0x80, 2];
    if (fc <= 2) return bits(i => this.markers.has(marker + i));
    if (fc <= 4) return words([number(inWord.map(n => this.markers.has(n)))]);
    if (this.busy-- > 0) return [fc | 0x80, 6];
    if (fc === 5) this.mark(marker, value);
    else for (const [bit, n] of inWord.entries()) this.mark(n, value & (1 << bit));
    this.writes.push(`${fc} ${addr} ${value.toString(16).toUpperCase().padStart(4, '0')}`);
    return [fc, addr >> 8, addr & 255, value >> 8, value & 255];
  }
}
