import { SaxesParser } from 'saxes';
import { describe, expect, test } from 'vitest';
import { checkProject, getBit, getNum, type HmiSheet, setNum, setStr } from '..';
import { helveticaWidth } from '../../pdf/helvetica';
import { projectOf } from '../ladders.test-kit';
import { newSession, type PlcSimSession, scanSession } from '../session';
import {
  applyWidgetSettings,
  Hmi,
  type HmiWidget,
  liveView,
  newScreen,
  newWidget,
  OFFLINE,
  type OperatorAction,
  type ScreenHost,
  screenSVG,
  WIDGETS,
  type WidgetType,
  widgetSVG,
} from '.';

const widget = (type: WidgetType, more: Partial<HmiWidget> = {}) => ({
  ...newWidget(type, 100, 100),
  ...more,
});
const TYPES = Object.keys(WIDGETS) as WidgetType[];

/**
 * Binds the widget to V and draws it live. The session must hold the value before the view is
 * drawn, as a text or a number according to its type.
 */
function drawn(shown: HmiWidget, value: number | string) {
  const sim = newSession();
  if (typeof value === 'string') setStr(sim.st, 'V', value);
  else setNum(sim.st, 'V', value);
  return widgetSVG({ ...shown, tag: 'V' }, liveView(sim));
}

/**
 * A run of neighbouring tags becomes a single bar, so texts that follow each other in the drawing
 * read as 'one|two'.
 */
const words = (svg: string) => svg.replace(/(<[^>]+>)+/g, '|');

describe('drawing', () => {
  // The dial covers 234° from 153° on: 50 of 100 gives 270°, which atan2 reports as -90°, and 90
  // gives 363.6°, or 3.6°. The second value is above `hi`, so its arc is red.
  test.each([
    [50, -90, '#3aa757'],
    [90, 3.6, '#e5484d'],
  ])('a gauge at %s points %s° below the horizontal', (value, degrees, colour) => {
    const svg = drawn(widget('gauge', { hi: 80 }), value);
    // The needle is the only path made of one straight line; the arcs have an A after their first
    // point.
    const [x0, y0, x1, y1] = /d="M([\d.]+) ([\d.]+)L([\d.]+) ([\d.]+)"/.exec(svg)!.slice(1).map(Number);
    expect((Math.atan2(y1 - y0, x1 - x0) * 180) / Math.PI).toBeCloseTo(degrees, 0);
    expect(svg).toContain(`stroke="${colour}" stroke-width="9"`);
  });

  // Covers the edges of formatting: decimals capped at 6, blank decimals read as 0, no minus sign
  // left on a rounded -0.2, a text in place of a number, and a chart whose equal limits become 0
  // to 100. In the alarm list a lower-case v still finds V, and the line without an equals sign is
  // passed over.
  test.each<[HmiWidget, number | string, string]>([
    [widget('value', { dec: 7 }), 1.5, '1.500000 %'],
    [widget('value', { dec: '' }), -0.2, '|0 %'],
    [widget('value', { units: '' }), 'Ready', '|Ready|'],
    [widget('motor', { fault: 'V' }), 1, 'M1 FAULT'],
    [widget('alarms', { items: 'v = Hot\nno sign\nW = Cold' }), 1, 'ALARMS · 1 active|Hot|'],
    [widget('trend', { tags: 'v', max: 0 }), 2, '|100|75|50|25|0|V 2.0'],
  ])('live texts (%#)', (shown, value, text) => {
    expect(words(drawn(shown, value))).toContain(text);
  });

  test.each([
    widget('button', { text: 'ACKNOWLEDGE ALL ALARMS' }),
    widget('alarms', { items: 'V = MOTOR OVERLOAD TRIPPED ON THE MAIN CONVEYOR DRIVE' }),
    widget('trend', { tags: 'V,TEMPERATURE_1,TEMPERATURE_2,LINE_PRESSURE,SETPOINT,LEVEL', max: 1e6 }),
    widget('slider', { w: 60, h: 20, units: 'mm/min' }),
    widget('sw', { w: 40, h: 30 }),
    widget('gauge', { w: 45, h: 40, units: 'mbar' }),
  ])('the texts of a crowded $type stay inside it and off each other', shown => {
    const svg = drawn(shown, 1234.5);
    const scale = Number(/scale\(([\d.]+)/.exec(svg)?.[1] ?? 1);
    // A face that was scaled down is laid out from the origin, any other in panel coordinates.
    const [left, top] = scale < 1 ? [0, 0] : [shown.x, shown.y];
    const boxes = [...svg.matchAll(/<text x="(.+?)" y="(.+?)".*?font-size="(.+?)"(.*?)>([^<]*)/g)].map(
      ([, x, y, size, look, said]) => {
        // Estimates the width as the pen does: 0.6 of the size for each monospaced character,
        // Helvetica's own widths for the rest.
        const w =
          +size * (look.includes('mono') ? 0.6 * said.length : helveticaWidth(said, look.includes('700')));
        // `x` is the anchor, so the left edge lies a whole width before it for 'end' and half a
        // width for 'middle'.
        const x0 = +x - left - w * (look.includes('"end"') ? 1 : look.includes('"middle"') ? 0.5 : 0);
        return { x0, x1: x0 + w, y0: +y - top - 0.72 * +size, y1: +y - top };
      },
    );
    // Without this, a pattern that matched nothing would let the loop below pass unnoticed.
    expect(boxes.length).toBeGreaterThan(0);
    for (const a of boxes) {
      expect([a.x0 >= 0, a.x1 * scale <= shown.w, a.y1 * scale <= shown.h + 2]).toEqual([true, true, true]);
      // Every box overlaps itself, so finding exactly [a] means that it touches no other text.
      expect(boxes.filter(b => a.x0 < b.x1 && b.x0 < a.x1 && a.y0 < b.y1 && b.y0 < a.y1)).toEqual([a]);
    }
  });

  test('nothing from a file becomes markup, and the smallest widget is still a valid picture', () => {
    const evil = '"><script>url(//x)</script>';
    // Each type comes twice: with markup in all its settings, where 'A=' lets the alarm list read
    // the text as an item, and tiny with equal limits, which would show a division by zero or a
    // negative size.
    const widgets = TYPES.flatMap(type => [
      { ...widget(type), ...Object.fromEntries(WIDGETS[type].f.map(([key]) => [key, `A=${evil}`])) },
      widget(type, { w: 20, h: 16, min: 5, max: 5 }),
    ]);
    const raw = { ...newScreen(), name: evil, bg: evil, widgets };
    // 'toString' is a name that every plain object inherits, so a careless lookup in the widget
    // table would take it for a type.
    const checked = checkProject({
      sheets: [{ ...raw, w: 1e9, widgets: [...widgets, { type: 'toString' }] }],
    })!;
    // The unchecked sheet is drawn too: escaping has to hold in the drawing itself, not only after
    // checkProject.
    for (const sheet of [raw, checked.project.sheets[0] as HmiSheet]) {
      for (const view of [OFFLINE, liveView(newSession())]) {
        // With no error handler set, saxes throws on malformed XML, and that fails the test.
        const parser = new SaxesParser();
        parser.on('opentag', ({ name, attributes }) => {
          expect(name).not.toBe('script');
          expect(JSON.stringify(attributes)).not.toMatch(/url|NaN|undefined|"(width|height|r)":"-/);
        });
        parser.write(`<svg>${screenSVG(sheet, view)}</svg>`).close();
      }
    }
  });

  test('every kind comes through a file as it was', () => {
    const project = projectOf({ ...newScreen(), widgets: TYPES.map(type => widget(type)) });
    expect(checkProject(JSON.parse(JSON.stringify(project)))).toEqual({ project, dropped: 0 });
  });
});

function editing(...widgets: HmiWidget[]) {
  const sheet = { ...newScreen(), widgets };
  const log = { steps: 0, dialogs: 0, actions: [] as OperatorAction[], toasts: [] as string[], answer: '' };
  const nothing = () => undefined;
  const ui = {
    sheet,
    proj: projectOf(sheet),
    sim: null as PlcSimSession | null,
    el: { style: { cursor: '' }, setPointerCapture: nothing },
    H: { toast: text => void log.toasts.push(text), ask: async () => log.answer },
    // The offset is where the panel starts on the sheet, so the pointer positions in these tests
    // read as panel coordinates.
    toSheet: e => ({ x: e.clientX + 40, y: e.clientY + 64 }),
    snap: () => void log.steps++,
    ...{ render: nothing, refresh: nothing, fit: nothing, hint: nothing },
    ...{ stopSim: nothing, open: nothing, touchSim: nothing },
  } satisfies ScreenHost;
  const hmi = new Hmi(ui, { editWidget: () => log.dialogs++, operated: action => log.actions.push(action) });
  let time = 0;
  // The clock moves on by a second unless told otherwise, which keeps separate presses from
  // counting as a double click.
  const at = (clientX: number, clientY: number, after = 1000) => ({
    clientX,
    clientY,
    pointerId: 1,
    timeStamp: (time += after),
  });
  // Without `to` this is a plain click.
  const drag = (from: [number, number], to = from, after?: number) => {
    hmi.down(at(...from, after));
    hmi.move(at(...to, 0));
    hmi.up();
  };
  const run = () => (ui.sim = newSession());
  return { sheet, hmi, log, at, drag, run, proj: ui.proj };
}

describe('editing', () => {
  test('widgets are placed, moved, resized and copied on the grid and on the panel', () => {
    const { sheet, hmi, log, drag } = editing();
    const box = () => sheet.widgets.map(({ x, y, w, h }) => `${x} ${y} ${w} ${h}`).join();
    hmi.setTool('button');
    // Lies beyond the panel's 800 pixels, so no button is placed.
    drag([805, 100]);
    // Centred here the button would start at 740 and 79; the panel's edge brings x back to 690 and
    // the grid makes y 80.
    drag([795, 101]);
    expect(box()).toBe('690 80 110 44');
    hmi.key({ key: 'Escape' });
    drag([700, 100], [3, 900]);
    expect(box()).toBe('0 436 110 44');
    // Takes hold just outside the lower right corner at (110, 480) and shrinks the button to the
    // least size, 20 by 16.
    drag([112, 482], [0, 0]);
    hmi.key({ key: 'ArrowRight', shiftKey: true });
    hmi.key({ key: 'd', ctrlKey: true });
    // The five steps are placing, moving, resizing, nudging and copying. The copy lies 15 further
    // right and down.
    expect([box(), log.steps]).toEqual(['20 436 20 16,35 451 20 16', 5]);
  });

  test('a click is no undo step; two on one widget open its window', () => {
    const { log, drag } = editing(widget('lamp'), widget('lamp', { x: 300 }));
    drag([110, 110], [111, 111]);
    // Quick enough for a double click, but on another widget, so no window opens; the next click
    // on the same lamp opens it.
    drag([310, 110], undefined, 400);
    expect([log.steps, log.dialogs]).toEqual([0, 0]);
    drag([310, 110], undefined, 400);
    expect(log.dialogs).toBe(1);
  });

  test('what is typed into the window is made sound', () => {
    const gauge = widget('gauge');
    // The tag is trimmed and put in capitals, the unreadable maximum leaves 100, and a blank
    // minimum stays blank. A width of 2000 is cut to the panel's 800, which moves x to 0, and a
    // height of 5 is raised to 16.
    const typed = { text: ' a ', tag: 'pe1 ', min: '', max: 'abc', units: '', hi: '80', w: '2000', h: '5' };
    applyWidgetSettings(newScreen(), gauge, key => typed[key as keyof typeof typed]);
    expect(gauge).toMatchObject({ text: ' a ', tag: 'PE1', min: '', max: 100, hi: 80, x: 0, w: 800, h: 16 });
  });
});

describe('operating', () => {
  // The four readings follow down, up, down, up. A toggle changes on each press and ignores the
  // release, hence 1100.
  test.each([
    ['momentary', '1010', 'press release press release'],
    ['toggle', '1100', 'bit bit'],
    ['set', '1111', 'bit bit'],
    ['reset', '0000', 'bit bit'],
  ])('a %s button pressed twice', (mode, trace, told) => {
    const { hmi, at, log, run, proj } = editing(widget('button', { mode, tag: 'GO' }));
    const sim = run();
    const readings = [0, 1, 2, 3].map(i => {
      if (i % 2) hmi.up();
      else hmi.down(at(110, 110));
      scanSession(proj, sim, 50);
      return +getBit(sim.st, 'GO');
    });
    // One release too many must report nothing.
    hmi.up();
    expect([readings.join(''), log.actions.map(({ kind }) => kind).join(' ')]).toEqual([trace, told]);
  });

  test('a double click on a go-to button presses nothing on the screen that it opens', () => {
    const { sheet, drag, log, run } = editing(widget('nav'));
    run();
    drag([110, 110]);
    // The host's `open` does nothing, so the test swaps the widgets itself, as if the new screen
    // had opened under the finger.
    sheet.widgets = [widget('button', { tag: 'GO' })];
    drag([110, 110], undefined, 150);
    expect(log.actions).toEqual([]);
    drag([110, 110]);
    expect(log.actions).toHaveLength(2);
  });

  test('a slider follows the pointer along its track until it is let go', () => {
    const { hmi, at, run } = editing(widget('slider', { tag: 'V' }));
    const { st } = run();
    hmi.down(at(150, 130));
    // The track starts at 108 and is 184 long, so 42 / 184 of 0 to 100 gives 22.83.
    expect(getNum(st, 'V')).toBe(22.83);
    hmi.move(at(900, 0));
    hmi.up();
    // Comes after the release, so the value must stay at 100.
    hmi.move(at(0, 0));
    expect(getNum(st, 'V')).toBe(100);
  });

  test.each([
    ['150', 100, 0, 100],
    ['12.5 kg', 12.5, 0, 100],
    ['-5', 0, 0, 100],
    ['-5', -5, '', 100],
    ['640', 640, 3, ''],
    ['abc', 7, '', ''],
  ] as const)(
    'a number entry answered with %s holds %s between %j and %j',
    async (answer, value, min, max) => {
      const { drag, log, run } = editing(widget('entry', { tag: 'V', min, max }));
      const { st } = run();
      // The 7 shows that an unreadable answer leaves the tag as it was.
      setNum(st, 'V', 7);
      log.answer = answer;
      drag([110, 130]);
      // The answer arrives through a promise, so the write happens only after the pending
      // callbacks have had their turn.
      await Promise.resolve();
      expect([getNum(st, 'V'), log.toasts.length]).toEqual([value, +(answer === 'abc')]);
    },
  );
});
