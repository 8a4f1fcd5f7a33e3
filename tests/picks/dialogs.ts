// How somebody gives a command on the part, or changes it later: clicks on the model, and numbers in the dialog.
import { m4Dir, m4Pt, type Mat4, type Vec3 } from '../../src/base/vec';
import type { Program } from '../program';
import { asUser } from '../user';
import { STAND, type Thing } from './things';

/** The way that the part is looked at from, if it stands as it was drawn. */
export const FROM: Vec3 = [0.45, -1, 0.9];

export function dialogs(program: () => Program) {
  const page = () => program().page;
  const { run, command, look, clickAt, type, ok } = asUser(program);

  async function typeAll(values: Record<string, number> = {}): Promise<void> {
    for (const [key, value] of Object.entries(values)) await type(key, `${value}`);
  }

  async function clickAll({ clicks, line }: Thing, seen: Mat4, stand?: Vec3, drawn = seen): Promise<void> {
    await look(m4Dir(seen, FROM));
    // A sketch does not go with a driven part.
    for (const [i, at] of clicks.entries())
      if (line && !i) await clickAt(m4Pt(drawn, at as Vec3));
      else if (at === STAND) await clickAt(stand!);
      else if (typeof at === 'string') await page().click(`#dialog [data-key=${at}] .pick button`);
      else if (Array.isArray(at)) await clickAt(m4Pt(seen, at));
      else await typeAll(at);
  }

  async function open(chip: number): Promise<void> {
    await page().click(`#timeline .chip:nth-child(${chip + 1})`, { count: 2 });
    await page().waitForSelector('#dialog');
  }

  return {
    async begin(thing: Thing, seen: Mat4, stand?: Vec3, drawn?: Mat4): Promise<void> {
      await command(thing.command);
      for (const [key, choice] of Object.entries(thing.choose ?? {}))
        await page().select(`#dialog [data-key=${key}] select`, choice);
      const rests = drawn && !(await run('__V.bodies.some(({ away }) => away)'));
      await clickAll(thing, rests ? drawn : seen, stand, drawn);
      await typeAll(thing.set);
    },

    /** The feature again, with all its picks made anew. */
    async beginAgain(thing: Thing, chip: number, seen: Mat4): Promise<void> {
      await open(chip);
      // Without the side that stays, a bend would show the part turned.
      if (thing.line) return;
      // What is made from a sketch keeps that.
      const field = thing.sketch ? '#dialog [data-key=toObj]' : '#dialog';
      for (const _ of await page().$$(`${field} [title=Clear]`)) await page().click(`${field} [title=Clear]`);
      await page().click(`${field} .pick button`);
      await clickAll(thing, seen);
    },

    chipOf: (type: string): Promise<number> =>
      run(`__A.features.findIndex(({ type }) => type === '${type}')`),

    async edit(chip: number, values: Record<string, number>): Promise<void> {
      await open(chip);
      await typeAll(values);
      await ok();
    },
  };
}
