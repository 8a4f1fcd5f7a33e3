/*
 * Runs PlcLink and MarkerWriter against a simulated controller on fake time, and checks the exact
 * requests that reach it. A press or release goes through the writer, which looks up the marker in
 * the link table and sends it over the link; the stamps on the recorded writes show when. The last
 * tests need no link: they check how markers are assigned to tags, and that a changed assignment
 * is noticed until it is confirmed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ModbusReply, ModbusRequest } from '../../../contract/modbus';
import { dice } from '../../base/dice.test-kit';
import { ladders, moveDevice } from '../controls';
import { ladder, projectOf } from '../controls/ladders.test-kit';
import { confirmMarkers, linkTable, MarkerWriter, markerChanges, PlcLink } from '.';

beforeEach(() => vi.useFakeTimers({ now: 0 }));
afterEach(() => vi.useRealTimers());

/**
 * The exception code is what the link tells these two apart by: a refused group is no longer asked
 * for, a silent one is tried again.
 */
const REFUSED: ModbusReply = { ok: false, exc: 2, error: 'no' };
const SILENT: ModbusReply = { ok: false, error: 'silent' };
type Quirk = (request: ModbusRequest) => ModbusReply | false;

/** A controller that answers everything, unless `quirk` answers for it. START is M05. */
async function linked({ clockAt = 4999, quirk = (() => false) as Quirk, words = true } = {}) {
  const [reads, writes, warnings]: string[][] = [[], [], []];
  const asked = vi.fn(async () => words);
  const link = new PlcLink(async request => {
    const { fc, addr, count = 0, values } = request;
    const odd = quirk(request);
    if (odd) return odd;
    if (values) writes.push(`${Date.now()}: ${fc} ${addr} ${values}`);
    else reads.push(`${fc} ${addr} ${count}`);
    // A plausible clock: midnight on 1 January of year 26. At any other address the registers hold
    // 0x8000, which is no valid second, so connect does not mistake them for a clock.
    if (addr === clockAt) return { ok: true, regs: [0, 0, 0, 1, 1, 26] };
    return fc <= 2
      ? { ok: true, bits: Array(count).fill(true) }
      : { ok: true, regs: Array(count).fill(0x8000) };
  }, asked);
  const answered = await link.connect();
  reads.length = 0;
  const project = projectOf(
    ladder(Object.fromEntries(['A', 'B', 'C', 'STOP', 'START'].map((tag, c) => [`0:${c}`, `no ${tag}`]))),
  );
  const writer = new MarkerWriter(
    link,
    () => linkTable(project),
    text => warnings.push(text),
    true,
  );
  const act = async (kind: 'press' | 'release', tag: string, thenMs = 0) => {
    writer.operate({ kind, tag });
    await vi.advanceTimersByTimeAsync(thenMs);
  };
  return { link, writer, project, act, answered, asked, reads, writes, warnings };
}

test.each([
  [4999, ['2 0 8', '1 0 4', '2 1000 48', '4 0 4'], 1],
  [5000, ['2 1 8', '1 1 4', '2 1001 48', '4 1 4'], 1],
  [-1, ['2 0 8', '1 0 4', '2 1000 48', '4 0 4'], 0],
])(
  'a clock at %d tells the numbering; without one nothing is written',
  async (clockAt, addresses, written) => {
    const { link, act, reads, writes } = await linked({ clockAt });
    // Markers are read in sixteens, so 40 becomes 48.
    await link.poll(40);
    await act('press', 'START');
    expect([reads, writes.length]).toEqual([addresses, written]);
  },
);

test('what does not speak Modbus has not answered', async () => {
  expect(await linked({ quirk: () => SILENT })).toMatchObject({
    answered: false,
    link: { lastError: 'silent' },
  });
});

test('markers fall back to coils, a refused group is dropped, and a silent one goes stale', async () => {
  let silent = false;
  const quirk: Quirk = ({ fc, addr }) =>
    (silent && SILENT) || ((fc === 4 || (fc === 2 && addr === 1000)) && REFUSED);
  const { link, reads } = await linked({ quirk });
  await link.poll(0);
  // The analog request was refused and so not recorded, which leaves the second try for the
  // markers, with function 1, as the last read.
  expect([reads.at(-1), [...link.notes]]).toEqual([
    '1 1000 16',
    ['The PLC will not give its analog inputs: no.'],
  ]);
  silent = true;
  await link.poll(0);
  expect([link.has.I, link.isFresh('I'), link.lastError]).toEqual([true, true, 'silent']);
  vi.advanceTimersByTime(2001);
  // Setting the wall clock back an hour must not make old values fresh again.
  vi.setSystemTime(-3_600_000);
  expect(link.isFresh('I')).toBe(false);
});

test('short taps all arrive, in order, each state for a cycle', async () => {
  const { act, writes } = await linked();
  for (const tag of ['START', 'start', 'STOP']) {
    await act('press', tag, 80);
    await act('release', tag, 10);
  }
  await vi.runAllTimersAsync();
  // The first release comes at 80 but is sent at 120, so that the controller sees the press. The
  // delay adds up: STOP, pressed at 180, goes out at 360.
  expect(writes).toEqual([
    '0: 5 1004 1',
    '120: 5 1004 0',
    '240: 5 1004 1',
    '360: 5 1004 0',
    '360: 5 1003 1',
    '480: 5 1003 0',
  ]);
});

test('a release is tried until it arrives; a press that waited behind it is dropped', async () => {
  const { act, writes, warnings } = await linked({
    quirk: () => Date.now() > 0 && Date.now() < 3000 && SILENT,
  });
  await act('press', 'START', 200);
  await act('release', 'START');
  await act('press', 'STOP', 4000);
  // A marker must not stay on, so its release outlives the silence. STOP, pressed at 200, would
  // come seconds late and is given up.
  expect(writes).toEqual(['0: 5 1004 1', '3080: 5 1004 0']);
  expect(warnings).toEqual([expect.stringContaining('STOP was not sent')]);
});

test('a busy controller gets the release again, and nobody is asked about words', async () => {
  // Code 6 means busy, which is not a final refusal. For a release, writeMarker therefore does not
  // ask about whole words, and the release is tried again.
  const { act, writes, asked, warnings } = await linked({
    quirk: () => Date.now() > 0 && Date.now() < 400 && { ok: false, exc: 6 },
  });
  await act('press', 'START', 200);
  await act('release', 'START', 1000);
  expect([writes, asked.mock.calls, warnings]).toEqual([['0: 5 1004 1', '440: 5 1004 0'], [], []]);
});

test('a tag whose marker an edit has moved is released where it was pressed, and not written again', async () => {
  const { act, writer, project, writes, warnings } = await linked();
  await act('press', 'START', 200);
  // Without STOP, START moves from M05 to M04. Its release must still go to address 1004, or M05
  // would stay on.
  delete ladders(project)[0].cells['0:3'];
  await act('release', 'START', 200);
  await act('press', 'START', 200);
  await act('press', 'A', 200);
  // Releases A, which is still held; a press after this is no longer sent.
  await writer.finish();
  await act('press', 'A', 200);
  expect(writes).toEqual(['0: 5 1004 1', '200: 5 1004 0', '600: 5 1000 1', '800: 5 1000 0']);
  expect(warnings).toEqual([expect.stringContaining('START is not sent')]);
});

test.each([
  [true, ['0: 6 1001 32769', '0: 6 1000 0']],
  [false, []],
])('whole words are written only when the user, asked once, says %s', async (words, written) => {
  const { link, asked, writes } = await linked({ words, quirk: ({ fc }) => fc === 5 && REFUSED });
  await link.writeMarker({ n: 17, on: true });
  await link.writeMarker({ n: 16, on: false });
  expect([writes, asked.mock.calls.length]).toEqual([written, 1]);
});

test('no marker is sent that the confirmed sheet gives to another tag', () => {
  const { below } = dice(7);
  const sheet = ladder({}, '', { rows: 12 });
  const project = projectOf(sheet);
  /** The program in the controller: what was entered when the user last said yes. */
  let entered = new Map<string, string>();
  let [asked, sent] = [0, 0];
  for (let edit = 0; edit < 200; edit++) {
    const cell = `${below(12)}:${below(7)}`;
    if (sheet.cells[cell]) delete sheet.cells[cell];
    else sheet.cells[cell] = { type: 'no', tag: `GO${below(30)}` };
    const table = linkTable(project);
    const changes = markerChanges(project, table);
    if (changes.length) asked++;
    // Half the time the user enters the new sheet first, and agrees.
    if (changes.length && below(2)) {
      confirmMarkers(project, table);
      entered = new Map(table.rows.M.map(({ tag, op }) => [op, tag]));
    }
    // Stands for the rule under test: nothing is sent while any change is unconfirmed.
    if (markerChanges(project, table).length) continue;
    for (const { tag, op } of table.rows.M) {
      sent++;
      expect(entered.get(op)).toBe(tag);
    }
  }
  // Guards against a run in which hardly anything was asked or sent.
  expect([asked > 50, sent > 500]).toEqual([true, true]);
});

test('moving a contact aside and back leaves every marker where it was', () => {
  const sheet = ladder({ '0:0': 'no GO_PUMP', '0:7': 'mcoil M1', '2:0': 'no GO_SAW', '2:7': 'mcoil M2' });
  const project = projectOf(sheet);
  confirmMarkers(project);
  // Markers must follow the place on the sheet. If they followed the order in which cells were
  // added, putting the contact back could swap the two.
  moveDevice(sheet, '0:0', '0:3');
  moveDevice(sheet, '0:3', '0:0');
  expect(markerChanges(project)).toEqual([]);
  delete sheet.cells['0:0'];
  // GO_SAW moves up to the marker that was confirmed for GO_PUMP. The removed tag itself is not
  // listed.
  expect(markerChanges(project)).toEqual(['M01 GO_SAW (it was GO_PUMP)']);
});

test('what is wired outside the controller is not looked for on its points', () => {
  const at = (type: string, tag: string, addr: string) => ({ type, tag, addr });
  const cells = { '0:0': at('pbno', 'PB1', 'I1'), '0:7': at('mcoil', 'M1', 'Q1') };
  const { rows } = linkTable(projectOf(ladder({ ...cells, '1:0': 'pbno PB3', '1:7': 'mcoil M3' })));
  expect([...rows.I, ...rows.Q].map(({ tag }) => tag)).toEqual(['PB1', 'M1']);
});
