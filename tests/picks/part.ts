// The part that commands are tried on, as scripts, and what can be measured of it.
import { dist, m4Dir, m4Pt, type Mat4, norm, squareTo, sub, type Vec2, type Vec3 } from '../../src/base/vec';
import { sub as sub2 } from '../../src/base/vec2';
import type { Program } from '../program';
import { asUser } from '../user';
import type { Made } from './expected';
import { sheet } from './sheets';
import { hole, post, type Thing } from './things';
import type { Size } from './ways';

/**
 * Writes the scripts that draw a part and its sketch, and asks the running program what came of
 * them. `drawn` starts a new document, so its script goes before everything else; `sketched` gives
 * code for the page that adds a sketch where the part has been brought. `measures` then reads
 * volumes, centres, construction geometry and the flat blank from the page, as plain numbers that
 * arithmetic can check.
 */
export function drawn(size: Size, part: Thing['part']): string {
  const [{ w, d, h }, bore, pin] = [size, hole(size), post(size)];
  if (part === 'sheet' || part === 'wall') {
    const { t, r, wall } = sheet(size);
    const bent = `kn.flange([0, ${-d / 2}, ${t}], ${wall}, { position: 'inside', radius: ${r} });`;
    return `kn.newDocument(); kn.component('Part'); kn.flange(kn.sketch('XY').rect(${w}, ${d}), 1, { thickness: ${t} });
      ${part === 'wall' ? bent : ''}`;
  }
  const onTop = `kn.cylinder(${pin.r}, ${pin.h}, { x: ${pin.x}, y: ${pin.y}, z: ${h}, op: 'join' });`;
  const more = {
    hole: `kn.cylinder(${bore.r}, ${h}, { x: ${bore.x}, y: ${bore.y}, op: 'cut' });`,
    post: onTop,
    mesh: `${onTop} kn.tessellate(undefined, { tolerance: 0.01 });`,
  };
  return `kn.newDocument(); kn.component('Part'); kn.box(${w}, ${d}, ${h}); ${part ? more[part] : ''}`;
}

/** The sketch that the command needs, in the page. It lies as if it had been drawn with the part. */
export function sketched({ sketch, line }: Thing, at: Mat4): string {
  const added = (name: string, entity: string, plane: { o: Vec3; n: Vec3; x: Vec3 }) =>
    `__A.features.push({ id: 'sk', type: 'sketch', name: '${name}', constraints: [], entities: [${entity}],
      plane: ${JSON.stringify(plane)} }); __knRebuild();`;
  if (sketch) {
    const { o, r, n } = sketch;
    // The origin is moved as a point, while the normal and the x axis are directions and only
    // turn.
    const plane = { o: m4Pt(at, o), n: m4Dir(at, n), x: m4Dir(at, squareTo(n)) };
    return added('Circle', `{ id: 'c', t: 'circle', c: [0, 0], r: ${r} }`, plane);
  }
  if (!line) return '';
  const [o, end] = line.map(p => m4Pt(at, p));
  // With x along the line, the sketch needs just its length: ends [0, 0, 0] and [30, 40, 0] give x
  // = [0.6, 0.8, 0] and b = [50, 0]. The line has to be level as drawn, or x would not be square
  // to the normal.
  const plane = { o, n: m4Dir(at, [0, 0, 1]), x: norm(sub(end, o)) };
  return added('Line', `{ id: 'l', t: 'line', a: [0, 0], b: [${dist(o, end)}, 0] }`, plane);
}

export interface Solid {
  key: string;
  volume: number;
  middle: Vec3;
}

export function measures(program: () => Program) {
  const { run } = asUser(program);
  return {
    solids: (): Promise<Solid[]> =>
      run(`__A.result.bodies.map(({ key, shape }) => {
        const { volume, centerOfMass: middle } = __R.measureShapeVolumeProperties(shape);
        return { key, volume, middle };
      })`),

    /** What a command of construction has made. */
    made: (id: string): Promise<Made> =>
      run(`(({ planes: { ${id}: plane }, axes: { ${id}: axis }, points: { ${id}: point }, bodies }) =>
        plane ? [plane.o, plane.n] : axis ? [axis.o, axis.d, true]
          : [point?.p ?? bodies.find(({ key }) => key === '${id}').fastenerInfo.o])(__A.result)`),

    /** The blank that is cut for a sheet: how long and how wide it is. */
    async blankOf(key: string): Promise<[number, number]> {
      const points: Vec2[] =
        await run(`A.flatPatterns = [{ name: 'Flat Pattern', face: { p: [0, 0, 0], body: '${key}' } }];
        kelderon.flatPattern().outline.filter(({ t }) => t === 'line').flatMap(({ a, b }) => [a, b])`);
      // Each straight line has added both its ends, so an even index starts a side and the next
      // one ends it.
      const sides = points.flatMap((a, i) => (i % 2 ? [] : [sub2(points[i + 1], a)]));
      // The longest side sets the direction, so a blank that lies turned is measured along its own
      // edges.
      const [ux, uy] = sides.sort((a, b) => Math.hypot(...b) - Math.hypot(...a))[0];
      const l = Math.hypot(ux, uy);
      const span = (x: number, y: number) => {
        // Divided by the side's length this is a distance: along [30, 40] the point [30, 40] comes
        // to 2500 / 50 = 50.
        const on = points.map(p => (p[0] * x + p[1] * y) / l);
        return Math.max(...on) - Math.min(...on);
      };
      // Turned by a right angle the side keeps its length, so `l` fits both spans.
      return [span(ux, uy), span(-uy, ux)];
    },
  };
}
