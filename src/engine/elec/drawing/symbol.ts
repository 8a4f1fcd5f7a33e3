// The symbol of a part with its words, for the sheet, the part being placed and the library.
import { rect, circle, path, polygon, group } from '../../../base/svg';
import { mid, sub, unit } from '../../../base/vec2';
import { partBox } from '../hits';
import { deviceById } from '../library/registry';
import { partPins, partXform } from '../placement';
import type { Device, DeviceSymbol, PlacedPin, SchematicPart } from '../types';
import { SC } from './colours';
import { num, pen, segments, txt } from './svg';

export type DrawnPart = Omit<SchematicPart, 'id' | 'fp'>;

const LINE = 0.254;

/** `g` are the graphics, `t` the texts; both are empty for an unknown device. */
export function symbolSvg(part: DrawnPart, colour: string, opacity = 1): { g: string; t: string } {
  const device = deviceById(part.dev);
  if (!device) return { g: '', t: '' };
  // Read from the right, as in `partXform`: mirror, turn, move.
  const place = `translate(${num(part.x)} ${num(part.y)}) rotate(${num(part.rot)})${part.mirror ? ' scale(-1 1)' : ''}`;
  return {
    g: group({ transform: place, color: colour, ...pen(colour, LINE, opacity) }, graphicsOf(device.symbol)),
    t: group(
      { opacity: opacity < 1 ? opacity : undefined },
      pinTexts(part, device, colour),
      ownTexts(part, device, colour),
    ),
  };
}

const drawn = new WeakMap<DeviceSymbol, string>();

function graphicsOf(symbol: DeviceSymbol): string {
  if (drawn.has(symbol)) return drawn.get(symbol)!;
  const { rects = [], lines = [], polys = [], circles = [], arcs = [], pins } = symbol;
  // biome-ignore format: one kind a line
  const graphics = [
    ...rects.map(([x, y, w, h]) => rect([x, y, w, h], {})),
    segments(lines.map(([x1, y1, x2, y2]) => [[x1, y1], [x2, y2]]), {}),
    ...polys.map(points => polygon(points, { fill: 'currentColor', 'fill-opacity': 0.15 })),
    ...circles.map(([x, y, r]) => circle(x, y, r, {})),
    ...arcs.map(([x, y, r]) => path(`M${num(x - r)} ${num(y)}a${num(r)} ${num(r)} 0 0 0 ${num(2 * r)} 0`, {})),
    segments(pins.map(({ x, y, bx, by }) => [[x, y], [bx, by]]), { 'stroke-width': 0.8 * LINE }),
  ].join('');
  drawn.set(symbol, graphics);
  return graphics;
}

function pinTexts(part: DrawnPart, device: Device, colour: string): string[] {
  if (!device.imported && !/^(IC|HDR)\d+$/.test(device.id)) return [];
  return partPins(part).map(pin => {
    const [x, y] = mid(pin.p, pin.b);
    const number = txt(x, y + 0.35, pin.n, 1.1, colour, 'middle');
    return device.imported && pin.name && pin.name !== pin.n ? number + pinName(pin, colour) : number;
  });
}

/** Inside the body. An active-low name, written ~{NAME}, gets an overline. */
function pinName({ name, p, b }: PlacedPin, colour: string): string {
  const [ux, uy] = unit(sub(b, p));
  const shown = name.replace(/~\{([^}]*)\}/g, '$1\u0305').slice(0, 14);
  const x = b[0] + 0.7 * ux;
  if (Math.abs(ux) > Math.abs(uy)) return txt(x, b[1] - 0.45, shown, 1.05, colour, ux > 0 ? 'start' : 'end');
  return txt(x, b[1] + 1.6 * uy - 0.45, shown, 1.05, colour, 'middle');
}

function ownTexts(part: DrawnPart, device: Device, colour: string): string[] {
  // A supply shows the name that it gives its net, which is its value.
  const railName = part.value || device.value;
  const texts = (device.symbol.texts ?? []).map(([x, y, text, size = 1.6]) =>
    txt(...partXform(part, [x, y]), device.supply ? railName : text, size, colour, 'middle'),
  );
  if (device.id === 'GND') texts.push(txt(part.x, part.y - 6.6, railName, 1.5, colour, 'middle'));
  if (device.supply) return texts;

  const [x0, y0, x1, y1] = partBox(part);
  const [x, refY, valueY, anchor] =
    Math.abs(part.rot % 180) === 90
      ? [x1 + 1, (y0 + y1) / 2 + 0.5, (y0 + y1) / 2 - 1.8, 'start']
      : [(x0 + x1) / 2, y1 + 0.9, y0 - 2.2, 'middle'];
  texts.push(txt(x, refY, part.ref, 1.78, SC.ref, anchor, 600));
  if (part.value) texts.push(txt(x, valueY, part.value, 1.6, SC.value, anchor));
  return texts;
}
