// Tries one command on one part by the real pointer, and says what has gone wrong.
import {
  add,
  cross,
  dist,
  dot,
  len,
  m4Dir,
  m4I,
  m4Inverse,
  m4Move,
  m4Mul,
  m4Pt,
  type Mat4,
  norm,
  scale,
  squareTo,
  sub,
  type Vec2,
  type Vec3,
} from '../../src/base/vec';
import { sub as sub2 } from '../../src/base/vec2';
import type { Program } from '../program';
import { asUser } from '../user';
import { sheet } from './sheets';
import { type Datum, hole, type Piece, post, STAND, type Thing } from './things';
import type { Size, Way } from './ways';

interface Solid {
  key: string;
  volume: number;
  middle: Vec3;
}
/** A point of a plane, an axis or a point of construction, and the direction of the first two. */
type Made = [at: Vec3, way?: Vec3, isLine?: boolean];

/** Another size of the part, and what the command comes to on it. */
interface Later {
  size: Size;
  thing: Thing;
}
const FURTHER = 5.3;

const FROM: Vec3 = [0.45, -1, 0.9];
/** Millimetres, and the share of a volume: what the kernel rounds by. */
const NEAR = 0.02;
const ABOUT = 0.004;

export function pairs(program: () => Program) {
  const page = () => program().page;
  const { script, run, command, look, clickAt, type, ok, press } = asUser(program);

  const solids = (): Promise<Solid[]> =>
    run(`__A.result.bodies.map(({ key, shape }) => {
      const { volume, centerOfMass: middle } = __R.measureShapeVolumeProperties(shape);
      return { key, volume, middle };
    })`);
  const made = (id: string): Promise<Made> =>
    run(`(({ planes: { ${id}: plane }, axes: { ${id}: axis }, points: { ${id}: point }, bodies }) =>
      plane ? [plane.o, plane.n] : axis ? [axis.o, axis.d, true]
        : [point?.p ?? bodies.find(({ key }) => key === '${id}').fastenerInfo.o])(__A.result)`);

  /** The blank that is cut for a sheet: how long and how wide it is. */
  async function blankOf(key: string): Promise<[number, number]> {
    const points: Vec2[] =
      await run(`A.flatPatterns = [{ name: 'Flat Pattern', face: { p: [0, 0, 0], body: '${key}' } }];
      kelderon.flatPattern().outline.filter(({ t }) => t === 'line').flatMap(({ a, b }) => [a, b])`);
    const sides = points.flatMap((a, i) => (i % 2 ? [] : [sub2(points[i + 1], a)]));
    const [ux, uy] = sides.sort((a, b) => Math.hypot(...b) - Math.hypot(...a))[0];
    const l = Math.hypot(ux, uy);
    const span = (x: number, y: number) => {
      const on = points.map(p => (p[0] * x + p[1] * y) / l);
      return Math.max(...on) - Math.min(...on);
    };
    return [span(ux, uy), span(-uy, ux)];
  }

  function drawn(size: Size, part: Thing['part']): string {
    const [{ w, d, h }, bore, pin] = [size, hole(size), post(size)];
    if (part === 'sheet' || part === 'wall') {
      const { t, r, wall } = sheet(size);
      const bent = `kn.flange([0, ${-d / 2}, ${t}], ${wall}, { position: 'inside', radius: ${r} });`;
      return `kn.newDocument(); kn.component('Part'); kn.flange(kn.sketch('XY').rect(${w}, ${d}), 1, { thickness: ${t} });
        ${part === 'wall' ? bent : ''}`;
    }
    const more = {
      hole: `kn.cylinder(${bore.r}, ${h}, { x: ${bore.x}, y: ${bore.y}, op: 'cut' });`,
      post: `kn.cylinder(${pin.r}, ${pin.h}, { x: ${pin.x}, y: ${pin.y}, z: ${h}, op: 'join' });`,
      mesh: '',
    };
    more.mesh = `${more.post} kn.tessellate(undefined, { tolerance: 0.01 });`;
    return `kn.newDocument(); kn.component('Part'); kn.box(${w}, ${d}, ${h}); ${part ? more[part] : ''}`;
  }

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

  async function begin(thing: Thing, seen: Mat4, stand?: Vec3, drawn?: Mat4): Promise<void> {
    await command(thing.command);
    for (const [key, choice] of Object.entries(thing.choose ?? {}))
      await page().select(`#dialog [data-key=${key}] select`, choice);
    await clickAll(thing, seen, stand, drawn);
    await typeAll(thing.set);
  }

  /** The feature again, with all its picks made anew. */
  async function beginAgain(thing: Thing, index: number, seen: Mat4): Promise<void> {
    await page().click(`#timeline .chip:nth-child(${index + 1})`, { count: 2 });
    await page().waitForSelector('#dialog');
    // Without the side that stays, a bend would show the part turned.
    if (thing.line) return;
    // What is made from a sketch keeps that.
    const field = thing.sketch ? '#dialog [data-key=toObj]' : '#dialog';
    for (const _ of await page().$$(`${field} [title=Clear]`)) await page().click(`${field} [title=Clear]`);
    await page().click(`${field} .pick button`);
    await clickAll(thing, seen);
  }

  /** A circle in a sketch that lies as if it had been drawn with the part. */
  const drawCircle = ({ o, r, n }: NonNullable<Thing['sketch']>, at: Mat4) =>
    run(`__A.features.push({ id: 'sk', type: 'sketch', name: 'Circle', constraints: [],
      entities: [{ id: 'c', t: 'circle', c: [0, 0], r: ${r} }],
      plane: ${JSON.stringify({ o: m4Pt(at, o), n: m4Dir(at, n), x: m4Dir(at, squareTo(n)) })} }); __knRebuild()`);

  const drawLine = ([a, b]: NonNullable<Thing['line']>, at: Mat4) => {
    const [o, end] = [m4Pt(at, a), m4Pt(at, b)];
    return run(`__A.features.push({ id: 'sk', type: 'sketch', name: 'Line', constraints: [],
      entities: [{ id: 'l', t: 'line', a: [0, 0], b: [${dist(o, end)}, 0] }],
      plane: ${JSON.stringify({ o, n: m4Dir(at, [0, 0, 1]), x: norm(sub(end, o)) })} }); __knRebuild()`);
  };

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

  const chipOf = (type: string): Promise<number> =>
    run(`__A.features.findIndex(({ type }) => type === '${type}')`);

  async function edit(chip: number, values: Record<string, number>): Promise<void> {
    await page().click(`#timeline .chip:nth-child(${chip + 1})`, { count: 2 });
    await page().waitForSelector('#dialog');
    for (const [key, value] of Object.entries(values)) await type(key, `${value}`);
    await ok();
  }

  /** The user makes the part larger, and then moves it further: what was clicked is still what is changed. */
  async function changeMind(id: string, key: string, place: Mat4, { size: { w, d }, thing }: Later) {
    const box = await chipOf('box');
    if (box < 0) return undefined;
    await edit(box, { w, d });
    const larger = await judge(id, key, place, thing);
    const move = await chipOf('move');
    if (larger || move < 0) return larger && `made larger: ${larger}`;
    await edit(move, { x: (await run(`__A.features[${move}].t[0]`)) + FURTHER });
    const moved = await judge(id, key, m4Mul(m4Move([FURTHER, 0, 0]), place), thing);
    return moved && `moved further: ${moved}`;
  }

  async function judge(id: string, key: string, place: Mat4, thing: Thing): Promise<string | undefined> {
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
    const change = together([
      [before.volume, before.middle],
      [-now.volume, now.middle],
    ]);
    return differs(thing.takes!, change, m4Inverse(place));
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
    const x = -2 * size.w;
    const block = thing.clicks.includes(STAND)
      ? `kn.component('Stand'); kn.box(${size.h}, ${size.h}, ${size.h}, { x: ${x} });`
      : '';
    await script(drawn(size, thing.part));
    const [whole] = await solids();
    // What only looks at the part, or puts it elsewhere, is not opened again.
    const late = way.late && !thing.reads && !thing.shows && !thing.lands;
    let index = -1;
    if (late) {
      await script(block);
      if (thing.sketch) await drawCircle(thing.sketch, m4I());
      if (thing.line) await drawLine(thing.line, m4I());
      await begin(thing, m4I());
      await ok();
      index = await run('__A.features.length - 1');
      await script(`const part = '${whole.key}'; ${way.does}`);
    } else if (way.does || block) await script(`const part = '${whole.key}'; ${way.does} ${block}`);
    if (way.runs) await run(way.runs);
    if (thing.sketch && !late) await drawCircle(thing.sketch, way.at);
    if (thing.line && !late) await drawLine(thing.line, way.at);

    const middle = m4Pt(way.at, whole.middle);
    const bodies = await solids();
    const part = late
      ? bodies.find(({ key }) => key === whole.key)!
      : way.joined
        ? bodies[0]
        : bodies.sort((a, b) => dist(a.middle, middle) - dist(b.middle, middle))[0];
    if (!way.joined && !late && dist(part.middle, middle) > 0.02 * size.w)
      return `the part is at ${part.middle}, not at ${middle}`;

    const seen = way.shown ? m4Mul(way.shown, way.at) : way.at;
    const stand = inSight([x, 0, size.h / 2], size.h / 2, m4Dir(seen, FROM));
    if (late) await beginAgain(thing, index, seen);
    else await begin(thing, seen, stand, way.at);
    if (thing.reads || thing.shows) return readShown(thing, thing.shows?.what === 'cut' ? seen : way.at);
    await ok();
    const id: string = await run(`__A.features.at(${index}).id`);
    const said = await run(`__A.result.errors.${id}`);
    if (said) return said;
    const isBlock = !thing.part || thing.part === 'hole' || thing.part === 'post';
    if (later && isBlock && !late && !way.joined && !thing.lands && (thing.takes || thing.datum))
      return changeMind(id, part.key, way.at, later);

    if (thing.datum) {
      const found = await made(id);
      // Most of what was made on the part before it went elsewhere has stayed.
      return late && !missed(thing.datum, found, m4I()) ? undefined : missed(thing.datum, found, way.at);
    }
    const after = await solids();
    const now = after.find(({ key }) => key === part.key)!;
    if (thing.lands) {
      const off = Math.abs(dist(now.middle, stand) - dist(whole.middle, thing.lands));
      return off < NEAR ? undefined : `${off.toFixed(2)} mm beside the stand`;
    }
    const back = m4Inverse(way.at);
    if (thing.makes) {
      const { volume, middle: at } = after.find(({ key }) =>
        late ? key === id : !bodies.some(body => body.key === key),
      )!;
      const isOff = (place: Mat4) => differs([thing.makes!], [volume, at], place);
      // A body of its own does not go where a move takes the part.
      return late && !isOff(m4I()) ? undefined : isOff(back);
    }
    const before: Solid = late ? { ...whole, middle } : part;
    const changed = differs(
      thing.takes!,
      together([
        [before.volume, before.middle],
        [-now.volume, now.middle],
      ]),
      back,
    );
    return changed ?? (thing.blank && otherBlank(thing.blank, await blankOf(part.key)));
  };
}

/** The middle of the side of a cube that is seen best. */
function inSight(middle: Vec3, half: number, eye: Vec3): Vec3 {
  const most = Math.max(...eye.map(Math.abs));
  return middle.map((v, i) => (Math.abs(eye[i]) === most ? v + Math.sign(eye[i]) * half : v)) as Vec3;
}

function together(pieces: Piece[]): Piece {
  const volume = pieces.reduce((sum, [v]) => sum + v, 0);
  const moment = pieces.reduce<Vec3>((sum, [v, at]) => add(sum, scale(at, v)), [0, 0, 0]);
  return [volume, scale(moment, 1 / volume)];
}

const otherBlank = (wanted: number[], found: number[]): string | undefined => {
  const [a, b] = [wanted, found].map(sides => sides.toSorted((x, y) => y - x));
  return a.every((v, i) => Math.abs(v - b[i]) < NEAR)
    ? undefined
    : `the blank is ${b.map(v => v.toFixed(3))} in place of ${a.map(v => v.toFixed(3))}`;
};

function missed({ o, n }: Datum, [at, way, isLine]: Made, place: Mat4): string | undefined {
  const off = sub(at, m4Pt(place, o));
  const apart = !way ? len(off) : isLine ? len(cross(off, way)) : Math.abs(dot(off, way));
  const turned = way && n ? len(cross(way, m4Dir(place, n))) : 0;
  return apart < NEAR && turned < 1e-4
    ? undefined
    : `it lies ${apart.toFixed(3)} mm off, turned by ${turned.toFixed(4)}`;
}

function differs(expected: Piece[], [volume, middle]: Piece, back: Mat4): string | undefined {
  const [wanted, at] = together(expected);
  const there = m4Pt(back, middle);
  const reach = 0.01 * Math.cbrt(Math.abs(wanted)) + 0.05;
  if (Math.abs(volume - wanted) < ABOUT * Math.abs(wanted) + 0.05 && dist(there, at) < reach)
    return undefined;
  const say = (v: number, p: Vec3) => `${v.toFixed(2)} mm³ at ${p.map(x => x.toFixed(2))}`;
  return `${say(volume, there)} in place of ${say(wanted, at)}`;
}
