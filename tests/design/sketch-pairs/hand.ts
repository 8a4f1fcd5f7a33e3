// A person's hand in the open sketch of the built program: pointer and keys, and what can be read off the screen.
import type { Vec2 } from '../../../src/base/vec';
import type { SketchConstraint, SketchEntity } from '../../../src/engine/sketchcore';
import type { Program } from '../../program';
import { asUser } from '../../user';

export type Hand = ReturnType<typeof handOf>;

export function handOf(program: () => Program) {
  const user = asUser(program);
  const { run } = user;
  const page = () => program().page;
  /** Where a point of the sketch is seen; before a sketch is open, one of the ground. Nothing moves by itself here. */
  const place = ([x, y]: Vec2): Promise<Vec2> =>
    run(`const { o, x, n } = A.sketcher.plane ?? { o: [0, 0, 0], x: [1, 0, 0], n: [0, 0, 1] };
      const y = [n[1] * x[2] - n[2] * x[1], n[2] * x[0] - n[0] * x[2], n[0] * x[1] - n[1] * x[0]];
      __V.toScreen(o.map((v, i) => v + ${x} * x[i] + ${y} * y[i])).slice(0, 2)`);
  async function move(p: Vec2) {
    const [x, y] = await place(p);
    await page().mouse.move(x - 2, y);
    await page().mouse.move(x, y);
  }
  async function click(...points: Vec2[]) {
    for (const p of points) {
      await move(p);
      await page().mouse.down();
      await page().mouse.up();
    }
  }
  async function press(...keys: string[]) {
    for (const key of keys) await page().keyboard.press(key as 'Enter');
  }
  /** Into the field that has the focus, and those after it. */
  async function enter(...texts: (string | number)[]) {
    for (const [i, text] of texts.entries()) {
      if (i) await press('Tab');
      await page().keyboard.type(`${text}`);
    }
    await press('Enter');
  }
  /** For a command by its name. What is selected stays so. */
  async function search(name: string) {
    await press('s');
    await page().keyboard.type(`${name}\n`);
  }
  const volume = (): Promise<number> =>
    run('kelderon.bodies().reduce((sum, body) => sum + body.volume_mm3, 0)');
  /** What was there before the sketch was built. */
  let before = 0;
  const button = (id: string) => page().click(`#panels .tool[data-id=${id}]`);
  return {
    ...user,
    page,
    move,
    click,
    press,
    enter,
    button,
    async drag(from: Vec2, to: Vec2) {
      await move(from);
      await page().mouse.down();
      for (const part of [0.3, 0.7, 1])
        await move([from[0] + part * (to[0] - from[0]), from[1] + part * (to[1] - from[1])]);
      await page().mouse.up();
    },
    tool: async (name: string) => {
      await press('Escape', 'Escape');
      await search(name);
    },
    search,
    async dimension(picks: Vec2[], label: Vec2, value: number) {
      await press('Escape', 'Escape', 'd');
      await click(...picks, label);
      await enter(value);
      await press('Escape');
    },
    /** Types another value into a dimension that shows. */
    async resize(id: string, value: number) {
      await press('Escape', 'Escape');
      await page().evaluate(
        () => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))),
      );
      await page().click(`#labels [data-key="D${id}"]`, { count: 2 });
      await enter(value);
    },
    /** Finishes the sketch, and builds it where nothing is built from it yet. */
    async build() {
      await button('finish');
      if (await run(`A.features.some(f => f.type === 'extrude')`)) return;
      before = await volume();
      await button('extrude');
      await user.previewed();
      const refusal = await run(`document.querySelector('#dialogError:not([hidden])')?.textContent.trim()`);
      if (refusal) throw new Error(refusal);
      await user.ok();
    },
    /** The sketch that was built first, by its chip in the timeline. */
    async reopen() {
      const place = await run(`A.features.findIndex(f => f.type === 'sketch')`);
      const chips = await page().$$('#strip .chip');
      await chips[place].click({ count: 2 });
      await page().waitForFunction(`__A.mode === 'sketch'`);
    },
    ents: (): Promise<SketchEntity[]> => run('A.sketcher.ents'),
    cons: (): Promise<SketchConstraint[]> => run('A.sketcher.cons'),
    said: (): Promise<string[]> => page().$$eval('.toast', all => all.map(note => note.textContent)),
    home: () => program().home,
    /** What the sketch covers, by what was built on it. */
    covered: async (): Promise<number> =>
      ((await volume()) - before) / (await run(`A.features.findLast(f => f.type === 'extrude').distance`)),
  };
}
