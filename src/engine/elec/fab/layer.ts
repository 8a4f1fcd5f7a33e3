// One Gerber RS-274X file while it is drawn: its apertures and its body, in millimetres.
import type { Vec2 } from '../../../base/vec';
import { padShape } from '../copper';
import { round3 } from '../geometry';
import type { PlacedPad } from '../types';

/** Three digits before the point and five behind it. */
function fmtG(mm: number): string {
  const count = Math.round(mm * 1e5) + 0;
  if (!(Math.abs(count) < 1e8))
    throw new Error(
      'Something lies 1000 mm or more from the origin, too far for a Gerber file. Move it onto the board',
    );
  return String(count);
}

const at = ([x, y]: Vec2): string => `X${fmtG(x)}Y${fmtG(y)}`;

/** Without edges of no length, which fabricators stumble over. */
export const distinctCorners = (loop: Vec2[]): Vec2[] =>
  loop.filter((p, i) => at(p) !== at(loop[(i + 1) % loop.length]));

export class Layer {
  private apertures = new Map<string, number>();
  private body: string[] = [];

  disc(centre: Vec2, d: number): void {
    this.flash(`C,${round3(d)}`, centre);
  }

  /** `margin` is added all round. */
  pad(pad: PlacedPad, margin = 0): void {
    const [w, h] = [pad.w + 2 * margin, pad.h + 2 * margin];
    const centre: Vec2 = [pad.cx, pad.cy];
    const quarters = Math.round(pad.rot / 90);
    if (pad.shape === 'round' || (pad.shape === 'oval' && w === h)) this.disc(centre, w);
    else if (Math.abs(pad.rot - 90 * quarters) <= 1) {
      const size = (quarters % 2 ? [h, w] : [w, h]).map(round3).join('X');
      this.flash(`${pad.shape === 'rect' ? 'R' : 'O'},${size}`, centre);
    } else {
      // The standard apertures cannot be turned.
      const { core, r } = padShape({ ...pad, w, h });
      if (pad.shape === 'rect') this.region(core);
      else this.line(core[0], core[1], 2 * r);
    }
  }

  line(a: Vec2, b: Vec2, width: number): void {
    if (at(a) === at(b)) this.disc(a, width);
    else this.body.push(this.select(`C,${round3(width)}`), `${at(a)}D02*`, `${at(b)}D01*`);
  }

  region(loop: Vec2[]): void {
    const [first, ...rest] = distinctCorners(loop);
    if (rest.length < 2) return;
    this.body.push('G36*', `${at(first)}D02*`);
    for (const p of [...rest, first]) this.body.push(`${at(p)}D01*`);
    this.body.push('G37*');
  }

  polarity(dark: boolean): void {
    this.body.push(dark ? '%LPD*%' : '%LPC*%');
  }

  /** `title` is the file's function, such as "Copper,L1,Top". */
  text(title: string): string {
    return [
      `G04 Kelderon ${title}*`,
      `%TF.FileFunction,${title}*%`,
      '%FSLAX35Y35*%',
      '%MOMM*%',
      '%LPD*%',
      ...[...this.apertures].map(([shape, code]) => `%ADD${code}${shape}*%`),
      'G01*',
      ...this.body,
      'M02*\n',
    ].join('\n');
  }

  private flash(shape: string, centre: Vec2): void {
    this.body.push(this.select(shape), `${at(centre)}D03*`);
  }

  private select(shape: string): string {
    if (!this.apertures.has(shape)) this.apertures.set(shape, 10 + this.apertures.size);
    return `D${this.apertures.get(shape)}*`;
  }
}
