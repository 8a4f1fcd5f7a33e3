// Requests as the bytes of Modbus TCP, and answers out of them. Everything is big-endian.
import type { ModbusReply, ModbusRequest } from '../../contract/modbus';

export type Request = Required<ModbusRequest>;

/** Transaction, protocol, length and unit. */
const HEADER = 7;
const MOST_VALUES = 123;
/** How many may be read at once, by function code. */
const READS = new Map([
  [1, 1024],
  [2, 1024],
  [3, 125],
  [4, 125],
]);
const WRITES = [5, 6, 15, 16];

const EXC = new Map([
  [1, 'the PLC does not support that function'],
  [2, 'the PLC says that address is not available (not enabled in easySoft, or outside its range)'],
  [3, 'the PLC says the count is not allowed'],
  [4, 'the PLC reported an internal error'],
]);

export const failure = (error: string): ModbusReply => ({ ok: false, error });
export const integer = (value: unknown): number =>
  Number.isFinite(Number(value)) ? Math.trunc(Number(value)) : 0;

/** What a page sent, in whole numbers. */
export const asRequest = (sent?: Partial<ModbusRequest> | null): Request => ({
  fc: integer(sent?.fc),
  addr: integer(sent?.addr),
  count: integer(sent?.count),
  values: Array.isArray(sent?.values) ? sent.values.slice(0, MOST_VALUES).map(integer) : [],
  until: integer(sent?.until),
  hold: integer(sent?.hold),
});

/** Why it is not to be sent. */
export function refusal({ fc, addr, count, values }: Request): string | undefined {
  const most = READS.get(fc);
  if (!most && !WRITES.includes(fc)) return 'Function not allowed';
  if (addr < 0 || addr > 0xffff) return 'Bad address';
  if (most && (count < 1 || count > most)) return 'Bad count';
  if (!most && !values.length) return 'Nothing to write';
}

const word = (value: number) => [(value >> 8) & 0xff, value & 0xff];

function packedBits(values: number[]): number[] {
  const bytes = Array<number>(Math.ceil(values.length / 8)).fill(0);
  values.forEach((value, i) => {
    if (value) bytes[i >> 3] |= 1 << (i & 7);
  });
  return bytes;
}

function dataOf({ fc, count, values }: Request): number[] {
  if (READS.has(fc)) return word(count);
  if (fc === 5) return word(values[0] ? 0xff00 : 0);
  if (fc === 6) return word(values[0]);
  const bytes = fc === 15 ? packedBits(values) : values.flatMap(word);
  return [...word(values.length), bytes.length, ...bytes];
}

export function encode(transaction: number, unit: number, request: Request): Buffer {
  const pdu = [request.fc, ...word(request.addr), ...dataOf(request)];
  return Buffer.from([...word(transaction), 0, 0, ...word(pdu.length + 1), unit, ...pdu]);
}

/** The network cuts and joins frames as it likes: takes the whole ones, and leaves the rest. */
export function cutFrames(bytes: Buffer): { frames: { transaction: number; pdu: Buffer }[]; rest: Buffer } {
  const frames = [];
  let rest = bytes;
  while (rest.length > HEADER) {
    const length = rest.readUInt16BE(4);
    if (length < 2 || length > 260) return { frames, rest: Buffer.alloc(0) };
    if (rest.length < 6 + length) break;
    frames.push({ transaction: rest.readUInt16BE(0), pdu: rest.subarray(HEADER, 6 + length) });
    rest = rest.subarray(6 + length);
  }
  return { frames, rest };
}

export function decode({ fc, count }: Request, pdu: Buffer): ModbusReply {
  if (pdu[0] & 0x80 && pdu.length > 1)
    return { ...failure(EXC.get(pdu[1]) ?? `Modbus exception ${pdu[1]}`), exc: pdu[1] };
  const data = pdu.subarray(2);
  const needed = !READS.has(fc) ? 0 : fc <= 2 ? Math.ceil(count / 8) : 2 * count;
  if (pdu[0] !== fc || data.length < needed) return failure('unexpected answer');
  if (!READS.has(fc)) return { ok: true };
  return fc <= 2
    ? { ok: true, bits: Array.from({ length: count }, (_, i) => !!(data[i >> 3] & (1 << (i & 7)))) }
    : { ok: true, regs: Array.from({ length: count }, (_, i) => data.readUInt16BE(2 * i)) };
}
