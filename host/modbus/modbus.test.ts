/*
 * Drives open, request and close against a fake controller on this machine, then reads back its
 * markers, writes and sockets. Timeouts and the date are faked while sockets and setImmediate stay
 * real, so traffic flows by itself but time passes just when a test moves it. Every test starts
 * with an open connection and ends by settling what is held before the controller stops. A few
 * cases call the frame functions directly and need no traffic.
 */
import { EventEmitter } from 'node:events';
import { setImmediate as turn } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ModbusRequest } from '../../contract/modbus';
import type { WindowEvents } from '../shell/window';
import { close, closeAll, open, request } from '.';
import { FakeController } from './controller.test-kit';
import { asRequest, cutFrames, decode, encode } from './frames';

vi.mock('../log');

let plc: FakeController;
let window: EventEmitter<WindowEvents>;
const connect = () => open(window, { host: '127.0.0.1', port: plc.port });
const ask = (sent: ModbusRequest) => request(window, sent);
/**
 * Lets socket events run without moving the clock, for things that must happen with no timer
 * involved.
 */
async function until(holds: () => unknown): Promise<void> {
  while (!holds()) await turn();
}

async function inTime(holds: () => unknown): Promise<void> {
  // The argument is evaluated first, so the clock moves one millisecond before each turn. Needed
  // where the client waits on a timer, such as before a repeated release.
  while (!holds()) await turn(vi.advanceTimersByTime(1));
}

const READ = { fc: 1, addr: 1000, count: 10 };
/**
 * Address 1004 is marker 5 of the fake controller; hold names the bits that must not stay on when
 * the page goes.
 */
const PRESS = { fc: 5, addr: 1004, values: [1], hold: 1 };
const RELEASE = { fc: 5, addr: 1004, values: [0] };

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  [plc, window] = [await new FakeController().start(), new EventEmitter()];
  expect(await connect()).toEqual({ ok: true, host: '127.0.0.1', port: plc.port });
});
afterEach(async () => {
  let closed = false;
  // Not awaited directly: settling may wait on faked timers, which stand still unless inTime moves
  // them.
  void closeAll().then(() => (closed = true));
  await inTime(() => closed);
  await plc.stop();
  vi.useRealTimers();
});

// Each row starts at the length field. Address 4999 is 1387 in hex, any value but zero switches a
// coil on as ff00, the coils 1, 0, 1 pack into 05 with the first in the lowest bit, and -1 is
// written as ffff.
test.each<[ModbusRequest, string]>([
  [{ fc: 3, addr: 4999, count: 6 }, '0006 01 03 1387 0006'],
  [{ fc: 5, addr: 1004, values: [7] }, '0006 01 05 03ec ff00'],
  [{ fc: 15, addr: 19, values: [1, 0, 1] }, '0008 01 0f 0013 0003 01 05'],
  [{ fc: 16, addr: 1, values: [10, -1] }, '000b 01 10 0001 0002 04 000a ffff'],
])('the frame of %j', (sent, hex) => {
  // The number 258 is 0102 in hex, and the four zeros after it are the protocol field.
  expect(encode(258, 1, asRequest(sent)).toString('hex')).toBe(`01020000${hex.replaceAll(' ', '')}`);
});

// In turn: 83 is function 3 with the top bit set, which marks an exception, here 2; an answer to
// function 4; two bytes promised but one sent; and ff01, which is 65281.
test.each([
  ['8302', { exc: 2, error: expect.stringContaining('not available') }],
  ['04020001', { error: 'unexpected answer' }],
  ['030200', { error: 'unexpected answer' }],
  ['0302ff01', { ok: true, regs: [65281] }],
])('the answer %s to the read of a register', (hex, reply) => {
  expect(decode(asRequest({ fc: 3, count: 1 }), Buffer.from(hex, 'hex'))).toMatchObject(reply);
});

test('bytes that are no frame are thrown away', () => {
  expect(cutFrames(Buffer.from('HTTP/1.1 400 Bad Request'))).toEqual({ frames: [], rest: Buffer.alloc(0) });
});

test('an answer may come byte by byte', async () => {
  // Marker n lies at address 999 + n, so a read from 1000 finds markers 1, 3 and 10 at the indexes
  // 0, 2 and 9.
  for (const n of [1, 3, 10]) plc.markers.add(n);
  plc.deliver = async (frame, socket) => {
    for (const byte of frame) await turn(socket.write(Buffer.of(byte))).then(() => turn());
  };
  expect((await ask(READ)).bits!.flatMap((on, i) => (on ? [i] : []))).toEqual([0, 2, 9]);
});

test('a late answer is dropped, also when it comes in one piece with the next', async () => {
  const kept: Buffer[] = [];
  // push gives the new length: the first answer is kept back at 1, and at 2 both go out in one
  // write.
  plc.deliver = (frame, socket) => kept.push(frame) === 2 && socket.write(Buffer.concat(kept));
  const [first, second] = [ask(READ), ask({ fc: 4, addr: 0, count: 4 })];
  vi.advanceTimersByTime(1600);
  expect(await first).toMatchObject({ ok: false, timeout: true });
  expect(await second).toEqual({ ok: true, regs: plc.analog });
});

test('what cannot be is refused without sending', async () => {
  // Each change is laid over READ, so function 6 fails for want of values.
  const wrong = [{ fc: 8 }, { addr: 70000 }, { count: 1025 }, { fc: 3, count: 126 }, { fc: 6 }];
  const replies = await Promise.all(wrong.map(change => ask({ ...READ, ...change })));
  expect(replies.map(({ error }) => error).join()).toBe(
    'Function not allowed,Bad address,Bad count,Bad count,Nothing to write',
  );
  expect(plc.requests).toEqual([]);
  expect((await open(window, { host: 'a;b' })).error).toBe('That is not a network address');
  await plc.stop();
  expect((await connect()).error).toContain('refused the connection');
});

test('the end of a window answers all that waits, and leaves no socket, even of a connect under way', async () => {
  const asked = [ask(READ), ask(READ), ask(READ)];
  // The first connect ends the three reads as reopened, the second connect ends the first, and the
  // closed window ends the second.
  const connects = [connect(), connect()];
  window.emit('closed');
  const reasons = (await Promise.all([...asked, ...connects])).map(({ error }) => error);
  expect(reasons.join()).toBe('reopened,reopened,reopened,reopened,window closed');
  expect(await ask(READ)).toMatchObject({ gone: true });
  await until(() => !plc.sockets.size);
});

test.each<[string, () => unknown]>([
  ['Disconnect', () => close(window, 'disconnected')],
  ['a closed window', () => window.emit('closed')],
  ['a crash', () => window.emit('crashed', 'oom', 1)],
  ['a reload', () => window.emit('loading')],
  ['two seconds without a word from the page', () => vi.advanceTimersByTime(2000)],
  ['a cut connection', () => plc.cut()],
])('after %s a held marker is written off, and no other', async (_, happen) => {
  await ask({ fc: 5, addr: 1000, values: [1] });
  await ask({ ...PRESS, addr: 1001 });
  await ask({ fc: 5, addr: 1001, values: [0] });
  await ask(PRESS);
  // Both low bits are set but just the second is held, so the write-off must leave 0001 in the
  // register, which shows as marker 17.
  await ask({ fc: 6, addr: 1001, values: [0b11], hold: 0b10 });
  happen();
  // The five requests above are five writes, so seven means two write-offs: marker 5 and the held
  // register bit. Marker 1 was never held, and address 1001 was already released by the page.
  await until(() => plc.writes.length === 7);
  expect([plc.writes.slice(5), [...plc.markers]]).toEqual([
    ['5 1004 0000', '6 1001 0001'],
    [1, 17],
  ]);
});

test('a controller that was away is released when it is back', async () => {
  await ask(PRESS);
  await plc.stop();
  await until(() => vi.getTimerCount() > 1);
  vi.advanceTimersByTime(60_000);
  await plc.start();
  await inTime(() => !plc.markers.size);
});

test('a release that finds the controller busy is repeated, until the button is pressed anew', async () => {
  await ask(PRESS);
  plc.busy = 3;
  expect(await ask(RELEASE)).toMatchObject({ exc: 6 });
  await inTime(() => !plc.markers.size);

  await ask(PRESS);
  plc.busy = 2;
  await ask(RELEASE);
  await ask(PRESS);
  // A read each second counts as a word from the page, without which the marker would be released
  // after two. A release left over from before the new press would switch marker 5 off in this
  // time.
  for (let n = 0; n < 5; n++) await ask(READ).then(() => vi.advanceTimersByTime(1000));
  expect([...plc.markers]).toEqual([5]);
});

test.each([RELEASE, READ])(
  'when a dead socket swallows %j, the release goes out over a new one',
  async sent => {
    await ask(PRESS);
    // The sockets stay open, but the controller no longer handles or answers what arrives on them.
    for (const socket of plc.sockets) socket.removeAllListeners('data');
    void ask(sent);
    await inTime(() => !plc.markers.size);
    expect(await ask(READ)).toMatchObject({ gone: true });
  },
);

test('a press never arrives late: not from the queue, and not from a socket that has gone silent', async () => {
  const { deliver } = plc;
  plc.deliver = () => undefined;
  // The unanswered read holds up the queue, so the press behind it passes its limit of 1000 ms
  // before it can be sent.
  const [, stale] = [ask(READ), ask({ ...PRESS, until: Date.now() + 1000 })];
  vi.advanceTimersByTime(1500);
  expect(await stale).toMatchObject({ error: 'It could not be sent in time' });
  // This press does reach the controller and switches marker 5 on, but its answer never comes, so
  // the connection is given up and the marker has to be released over another.
  const unanswered = ask({ ...PRESS, until: Date.now() + 1000 });
  await until(() => plc.markers.has(5));
  plc.deliver = deliver;
  vi.advanceTimersByTime(1500);
  expect([(await unanswered).ok, (await ask(READ)).gone]).toEqual([false, true]);
  await until(() => !plc.markers.size);
  // A gateway that held the press back carries it out after all.
  plc.markers.add(5);
  await inTime(() => !plc.markers.size);
});
