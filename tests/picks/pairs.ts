// Tries one command on one part by the real pointer, and says what has gone wrong.
import { dist, m4Dir, m4I, m4Inverse, m4Move, m4Mul, m4Pt, type Mat4, type Vec3 } from '../../src/base/vec';
import type { Program } from '../program';
import { asUser } from '../user';
import { dialogs, FROM } from './dialogs';
import { differs, type Made, missed, NEAR, otherBlank, together } from './expected';
import { drawn, measures, sketched, type Solid } from './part';
import { STAND, type Thing } from './things';
import type { Size, Way } from './ways';

/** Another size of the part, and what the command comes to on it. */
interface Later {
  size: Size;
  thing: Thing;
}
const FURTHER = 5.3;

/** The part just before the command does its work. */
interface Before {
  /** As it was drawn. */
  whole: Solid;
  part: Solid;
  bodies: Solid[];
  /** Where the stand is clicked. */
  stand: Vec3;
  /** The feature was made before the part came to its place, and is opened again. */
  isLate: boolean;
}

export function pairs(program: () => Program) {
  const { script, run, ok, press } = asUser(program);
  const { solids, made, blankOf } = measures(program);
  const { begin, beginAgain, chipOf, edit } = dialogs(program);

  /** Brings the part to its place. A late feature is made before that, and its place in the timeline is the answer. */
  async function bring(way: Way, thing: Thing, key: string, stand: string, isLate: boolean): Promise<number> {
    const move = way.does && `const part = '${key}'; ${way.does}`;
    if (!isLate) {
      if (move || stand) await script(`${move} ${stand}`);
      if (way.runs) await run(way.runs);
      await run(sketched(thing, way.at));
      return -1;
    }
    await script(stand);
    await run(sketched(thing, m4I()));
    await begin(thing, m4I());
    await ok();
    const index: number = await run('__A.features.length - 1');
    await script(move);
    if (way.runs) await run(way.runs);
    return index;
  }

  /** Where a dialog only shows something, it is read off and left. */
  async function readShown({ shows, reads }: Thing, seen: Mat4): Promise<string | undefined> {
    if (reads) {
      const text: string = await run(`document.querySelector('#dialog .readout').innerText`);
      await press('Close');
      const told = Number(/Distance\s+([\d.]+)/.exec(text)?.[1]);
      return Math.abs(told - reads) < 0.002 ? undefined : `it reads ${told} in place of ${reads}`;
    }
    const isCut = shows!.what === 'cut';
    const [at, way]: Made = await run(
      isCut
        ? `(({ normal, constant }) => [normal.toArray().map(v => -constant * v), normal.toArray()])(__V.clipPlanes[0])`
        : `(({ o, n }) => [o, n])(__A.sketcher.plane)`,
    );
    if (isCut) await press('Cancel');
    else await run('__A.sketcher.exit(false)');
    return missed(shows!, [at, way], seen);
  }

  /** The user makes the part larger, and then moves it further: what was clicked is still what is changed. */
  async function changeMind(id: string, key: string, place: Mat4, { size: { w, d }, thing }: Later) {
    const box = await chipOf('box');
    if (box < 0) return undefined;
    await edit(box, { w, d });
    const larger = await judgeAlone(id, key, place, thing);
    const move = await chipOf('move');
    if (larger || move < 0) return larger && `made larger: ${larger}`;
    await edit(move, { x: (await run(`__A.features[${move}].t[0]`)) + FURTHER });
    const moved = await judgeAlone(id, key, m4Mul(m4Move([FURTHER, 0, 0]), place), thing);
    return moved && `moved further: ${moved}`;
  }

  /** What the feature does to the part, by what that is without it. */
  async function judgeAlone(id: string, key: string, place: Mat4, thing: Thing): Promise<string | undefined> {
    const said: string[] = await run('Object.values({ ...__A.result.errors, ...__A.result.warnings })');
    if (said.length) return said.join();
    if (thing.datum) return missed(thing.datum, await made(id), place);
    const part = async () => (await solids()).find(one => one.key === key)!;
    const now = await part();
    const suppress = (on: boolean) =>
      run(`__A.features.find(({ id }) => id === '${id}').suppressed = ${on}; __knRebuild()`);
    await suppress(true);
    const before = await part();
    await suppress(false);
    return differs(thing.takes!, changeOf(before, now), m4Inverse(place));
  }

  async function judge(id: string, place: Mat4, thing: Thing, before: Before): Promise<string | undefined> {
    const { whole, part, bodies, stand, isLate } = before;
    if (thing.datum) {
      const found = await made(id);
      // Most of what was made on the part before it went elsewhere has stayed.
      return isLate && !missed(thing.datum, found, m4I()) ? undefined : missed(thing.datum, found, place);
    }
    const after = await solids();
    const now = after.find(({ key }) => key === part.key)!;
    if (thing.lands) {
      const off = Math.abs(dist(now.middle, stand) - dist(whole.middle, thing.lands));
      return off < NEAR ? undefined : `${off.toFixed(2)} mm beside the stand`;
    }
    const back = m4Inverse(place);
    if (thing.makes) {
      const isNew = ({ key }: Solid) => (isLate ? key === id : !bodies.some(body => body.key === key));
      const { volume, middle } = after.find(isNew)!;
      const isOff = (there: Mat4) => differs([thing.makes!], [volume, middle], there);
      // A body of its own does not go where a move takes the part.
      return isLate && !isOff(m4I()) ? undefined : isOff(back);
    }
    const old = isLate ? { ...whole, middle: m4Pt(place, whole.middle) } : part;
    const changed = differs(thing.takes!, changeOf(old, now), back);
    return changed ?? (thing.blank && otherBlank(thing.blank, await blankOf(part.key)));
  }

  /** Nothing when all is as arithmetic has it. `later` is what the user makes of it afterwards. */
  return async function tryPair(
    way: Way,
    thing: Thing,
    size: Size,
    later?: Later,
  ): Promise<string | undefined> {
    // A copy that belongs to one body with its source is neither put elsewhere nor split by itself.
    if (way.joined && (thing.lands || ['splitbody', 'planecut', 'unfold'].includes(thing.command)))
      return undefined;
    // What only looks at the part, or puts it elsewhere, is not opened again.
    const isLate = !!way.late && !thing.reads && !thing.shows && !thing.lands;
    const x = -2 * size.w;
    const block = thing.clicks.includes(STAND)
      ? `kn.component('Stand'); kn.box(${size.h}, ${size.h}, ${size.h}, { x: ${x} });`
      : '';
    await script(drawn(size, thing.part));
    const [whole] = await solids();
    const index = await bring(way, thing, whole.key, block, isLate);

    const middle = m4Pt(way.at, whole.middle);
    const bodies = await solids();
    const part = isLate
      ? bodies.find(({ key }) => key === whole.key)!
      : way.joined
        ? bodies[0]
        : bodies.sort((a, b) => dist(a.middle, middle) - dist(b.middle, middle))[0];
    if (!way.joined && !isLate && dist(part.middle, middle) > 0.02 * size.w)
      return `the part is at ${part.middle}, not at ${middle}`;

    const seen = way.shown ? m4Mul(way.shown, way.at) : way.at;
    const stand = inSight([x, 0, size.h / 2], size.h / 2, m4Dir(seen, FROM));
    if (isLate) await beginAgain(thing, index, seen);
    else await begin(thing, seen, stand, way.at);
    if (thing.reads || thing.shows) return readShown(thing, thing.shows?.what === 'cut' ? seen : way.at);
    await ok();
    const id: string = await run(`__A.features.at(${index}).id`);
    const said = await run(`__A.result.errors.${id}`);
    if (said) return said;
    const isBlock = !thing.part || thing.part === 'hole' || thing.part === 'post';
    if (later && isBlock && !isLate && !way.joined && !thing.lands && (thing.takes || thing.datum))
      return changeMind(id, part.key, way.at, later);
    return judge(id, way.at, thing, { whole, part, bodies, stand, isLate });
  };
}

/** What has gone from a body. */
const changeOf = (before: Solid, now: Solid) =>
  together([
    [before.volume, before.middle],
    [-now.volume, now.middle],
  ]);

/** The middle of the side of a cube that is seen best. */
function inSight(middle: Vec3, half: number, eye: Vec3): Vec3 {
  const most = Math.max(...eye.map(Math.abs));
  return middle.map((v, i) => (Math.abs(eye[i]) === most ? v + Math.sign(eye[i]) * half : v)) as Vec3;
}
