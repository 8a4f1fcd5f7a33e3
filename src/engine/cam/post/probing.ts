// Touches of a probe: setting the origin, and measuring where the control can reckon.
import { kindName } from '../kinds';
import type { ProbeBlock, ToolpathMove } from '../types';
import type { Program, Step } from './program';
import { comment, plainText } from './words';

/**
 * Signs are not kept in the parameter's name: 'x+' becomes #<xp> and 'x-' becomes #<xm>.
 */
const parameter = (id: string) => `#<${id.replace('+', 'p').replace('-', 'm')}>`;

export function probingMoves(p: Program, { op, path, feed, plunge }: Step): void {
  const block = path.probe!;
  // LinuxCNC counts as an ISO dialect here but probes with G38.2, as the controls that are not ISO
  // do.
  const g38 = !p.dialect.iso || p.linuxcnc;
  p.write(
    comment(`${kindName(op.type).toUpperCase()} - ${block.touches} TOUCH${block.touches === 1 ? '' : 'ES'}`),
  );
  for (const move of path.moves) {
    if (!move.probe) {
      p.write(move.k === 'r' ? `G0 ${p.xyz(move)}` : `G1 ${p.xyz(move)} F${p.perMinute(feed)}`);
      continue;
    }
    const [x, y, z] = move.expect!;
    // A plunge of 0 falls back to 100 mm/min. The expected position is only a comment for the
    // operator.
    p.write(
      `${g38 ? 'G38.2' : 'G31'} ${p.xyz(move)} F${p.perMinute(plunge || 100)} (expect ${p.xyz({ x, y, z })})`,
    );
    if (move.set) {
      const { axis } = move.set;
      const value = p.size(move.set.value);
      // Number drops the zeros at the end, so 0.000 reads as Z0.
      const isNow = `${axis}${Number(value)}`;
      // G10 L20 P1 shifts G54 so that the present position reads as the value. The other controls
      // stop at M0 while the operator sets it.
      if (g38) p.write(`G10 L20 P1 ${axis}${value} ${comment(`the ${move.what} is now ${isNow}`)}`);
      else {
        const to = Number(value) ? ` TO ${value}` : '';
        p.write(
          comment(`SET G54 ${axis}${to} FROM THIS POSITION (${move.what}) WITH YOUR CONTROL'S PROBING CYCLE`),
          'M0',
        );
      }
    }
    // Kept at once, because the next touch overwrites the control's probe result.
    if (p.linuxcnc && move.id) keepTouch(p, move, block);
  }
  if (block.measure) measure(p, block.measure, new Set(path.moves.map(({ id }) => id)));
}

function keepTouch(p: Program, move: ToolpathMove, { kind, tol = 0 }: ProbeBlock): void {
  const id = move.id!;
  // LinuxCNC leaves the touched X, Y and Z in #5061 to #5063, and the first letter of the id picks
  // one: 'y-' reads #5062.
  p.write(`${parameter(id)} = #506${id[0] === 'x' ? 1 : id[0] === 'y' ? 2 : 3}`);
  if (kind !== 'inspect') return;
  // The label is taken once and used twice, since if and endif need the same O word and each call
  // makes a new one.
  const [nominal, label] = [p.z(move.expect![2]), p.label(id)];
  p.write(
    `(LOG,${id} ${p.xy(move)} nominal Z${nominal} measured #5063)`,
    `${label} if [ABS[#5063 - ${nominal}] GT ${p.size(tol, 4)}]`,
    `  (MSG, ${id} is out of tolerance)`,
    `${label} endif`,
  );
}

function measure(
  p: Program,
  { what, sizes, tol }: NonNullable<ProbeBlock['measure']>,
  touched: Set<unknown>,
): void {
  for (const { name, nominal, a, b, add } of sizes) {
    const shown = p.size(nominal, 3, 3);
    if (!p.linuxcnc) {
      p.write(
        comment(
          `${name.toUpperCase()} SHOULD BE ${shown} +/-${p.size(tol, 3, 3)} - READ THE TOUCH POSITIONS ON THE CONTROL`,
        ),
      );
    } else if (touched.has(a) && touched.has(b)) {
      // Both touches were made, so both parameters exist. Runs of other characters become one
      // underscore: 'Width (X)' gives Width_X_.
      const key = name.replace(/\W+/g, '_');
      const label = p.label(key);
      // With the axes turned round the other side has the higher reading, so the two change places
      // to keep the difference positive.
      const [high, low] = p.sign < 0 ? [b, a] : [a, b];
      p.write(
        `#<${key}> = [${parameter(high)} - ${parameter(low)} + ${p.size(add, 4)}]`,
        `(LOG,${plainText(`${what} ${name}`)}: nominal ${shown} measured #<${key}>)`,
        `${label} if [ABS[#<${key}> - ${p.size(nominal, 4)}] GT ${p.size(tol, 4)}]`,
        `  (MSG, ${plainText(name)} is out of tolerance)`,
        '  M0',
        `${label} endif`,
      );
    }
  }
}
