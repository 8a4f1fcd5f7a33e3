// A power sheet: the three supply lines, a column for each motor, and the control transformer.
import {
  type ControlProject,
  hasSixLeads,
  highOverload,
  type LadderAnalysis,
  type Motor,
  type PowerSheet,
  secondStarter,
  sheetsOf,
} from '../../controls';
import { isAluminum, sizeName, wireAmps, wireSize } from '../conductors';
import { cableSchedule } from '../motors/cables';
import { CONTROL_FUSE, feedOf } from '../feed';
import { fuseText } from '../motors/motor';
import { wireTooSmall } from '../motors/sizing';
import { BOLD, DASHED, END, MIDDLE, sizeWithin, text } from '../lettering';
import { circle, line, path, rect, stroked } from '../../../base/svg';
import { framed, heading, type Inks, inksOf, RED, SELECTED, SHEET_W } from './frame';

export const POWER_H = 560;
const [PW_X0, PW_COL] = [130, 120];
const BUS = [70, 84, 98];
/** The centre of every motor. */
const MOTOR_Y = 400;
/** The top of the high winding's overload: below the labels of the next motor's devices. */
const HIGH_OL_Y = 278;

/** The index of the motor column at a sheet's x. */
export const motorColumn = (x: number): number => Math.floor((x - PW_X0 + PW_COL / 2) / PW_COL);

/** Draws one motor circuit from the bus down; each device moves `y` on by its height. */
class Column {
  readonly out: string[] = [];
  private y = 130;
  private readonly lines: number[];

  constructor(
    private readonly motor: Motor,
    private readonly cx: number,
    private readonly inks: Inks,
    private readonly coilLine: (tag: string) => number | undefined,
    /** Of its feeder, as the cable schedule has it. */
    private readonly size: string,
  ) {
    this.lines = [cx - 16, cx, cx + 16];
  }

  private wire(d: string): string {
    return path(d, stroked(this.inks.wire, 1.5));
  }

  private dot(x: number, y: number, radius = 1.8): string {
    return circle(x, y, radius, { fill: this.inks.wire });
  }

  private each(draw: (x: number, phase: number) => string): void {
    this.out.push(...this.lines.map(draw));
  }

  /** The three conductors through a device, broken between `from` and `to`. */
  private through(from: number, to: number, height: number): number {
    const top = this.y;
    this.each(x => this.wire(`M${x} ${top}v${from}M${x} ${top + to}V${top + height}`));
    this.y += height;
    return top;
  }

  private label(y: number, tag: string, ...notes: string[]): void {
    const x = this.cx - 26;
    this.out.push(text(x, y, tag, 9.5, this.inks.ink, BOLD, END));
    this.out.push(...notes.map((note, i) => text(x, y + 10 + 8 * i, note, 8, this.inks.soft, END)));
  }

  private bars(x: number, y: number, half: number): string {
    return path(
      `M${x - half} ${y + 10}h${2 * half}M${x - half} ${y + 20}h${2 * half}`,
      stroked(this.inks.ink, 1.8),
    );
  }

  private tie(from: number, to: number, y: number): void {
    this.out.push(line(this.cx + from, y, this.cx + to, y, { ...stroked(this.inks.ink), ...DASHED }));
  }

  taps(): void {
    this.each((x, phase) => this.dot(x, BUS[phase], 2.6) + this.wire(`M${x} ${BUS[phase]}V${this.y}`));
  }

  disconnect(): void {
    const y = this.through(8, 30, 40);
    this.each(x => line(x, y + 8, x + 8, y + 26, stroked(this.inks.ink, 1.8)));
    this.tie(-12, 20, y + 17);
    this.label(y + 20, this.motor.disc, 'DISC');
  }

  protection(): void {
    const { prot, fuseTag } = this.motor;
    const [y, { ink, paper }] = [this.through(6, 28, 40), this.inks];
    if (prot === 'fuse')
      this.each(
        x =>
          rect([x - 4, y + 6, 8, 22, 1], stroked(ink, 1.3, paper)) + line(x, y + 6, x, y + 28, stroked(ink)),
      );
    else {
      this.each(x => path(`M${x} ${y + 6}q8 11 0 22`, stroked(ink, 1.8)));
      this.tie(-11, 21, y + 17);
    }
    this.label(y + 18, fuseTag || (prot === 'fuse' ? 'FU' : 'CB'), fuseText(this.motor));
  }

  drive(): void {
    const [y, { cx, motor }, { ink, soft, paper }] = [this.through(10, 70, 84), this, this.inks];
    this.out.push(
      rect([cx - 28, y + 10, 56, 60, 3], stroked(ink, 1.5, paper)),
      text(cx, y + 36, 'VFD', 11, ink, BOLD, MIDDLE),
      text(cx, y + 50, motor.starter, 9, soft, MIDDLE),
      text(cx, y + 62, `${motor.hp} HP`, 7.5, soft, MIDDLE),
    );
  }

  /** `narrow`: the column to the left has a second contactor, which takes the room of a long label. */
  starter(narrow: boolean): number {
    const y = this.through(10, 20, 32);
    const coil = this.coilLine(this.motor.starter);
    const note = coil === undefined ? ['no coil', 'yet'] : ['coil line', String(coil)];
    this.each(x => this.bars(x, y, 6));
    this.label(y + 15, this.motor.starter || 'M?', ...(narrow ? note : [note.join(' ')]));
    return y;
  }

  /** Every tap and return has a height of its own, so that no two phases lie on one line. */
  secondContactor(y: number, crowded: boolean): void {
    const { cx, motor } = this;
    this.each((x, phase) => {
      const [beside, tap] = [cx + 30 + 11 * phase, y + 5 - 5 * phase];
      const contact =
        this.dot(x, tap) + this.wire(`M${x} ${tap}H${beside}V${y + 10}`) + this.bars(beside, y, 4);
      return (
        contact + (motor.kind === 'rev' ? this.crossed(beside, y, phase) : this.highLead(beside, y, phase))
      );
    });
    const coil = this.coilLine(motor.starter2!);
    const [role, where] = [motor.kind === 'rev' ? 'REV' : 'HIGH', coil === undefined ? '' : `line ${coil}`];
    // Beside the contactor they would run into the labels of the next motor.
    const [x, top] = crowded ? [cx + 29, y - 27] : [cx + 58, y + 13];
    this.out.push(
      text(x, top, motor.starter2!, 9.5, this.inks.ink, BOLD),
      text(x, top + 9, role, 8, this.inks.soft),
      text(x, top + 18, where, 7.5, this.inks.soft),
    );
  }

  private crossed(x: number, y: number, phase: number): string {
    const [lands, level] = [this.lines[2 - phase], y + 25 + 4.5 * phase];
    return this.wire(`M${x} ${y + 20}V${level}H${lands}`) + this.dot(lands, level);
  }

  private highLead(x: number, y: number, phase: number): string {
    const rise = 8 * (phase - 1);
    const turned = { transform: `rotate(-90 ${x - 2} ${MOTOR_Y - 20})` };
    const guarded = highOverload(this.motor);
    const gap = guarded ? `V${HIGH_OL_Y}m0 26` : '';
    return (
      this.wire(`M${x} ${y + 20}${gap}V${MOTOR_Y + rise}H${this.cx + 18}`) +
      (guarded ? this.heater(x, HIGH_OL_Y) : '') +
      text(x - 2, MOTOR_Y - 20, `T1${phase + 1}`, 7.5, this.inks.soft, turned)
    );
  }

  private heater(x: number, y: number): string {
    return path(`M${x} ${y}v4l-4 3 8 4-8 4 8 4-4 3v4`, stroked(this.inks.ink, 1.4));
  }

  overload(): void {
    const y = this.through(0, 26, 36);
    this.each(x => this.heater(x, y));
    this.label(y + 15, this.motor.ol, 'OL');
    if (hasSixLeads(this.motor))
      this.out.push(text(this.cx + 59, HIGH_OL_Y + 16, highOverload(this.motor), 9.5, this.inks.ink, BOLD));
  }

  private wireNote(): string {
    const { cx, motor, inks } = this;
    const wire = this.size;
    const name = wireAmps(wire) ? sizeName(wireSize(wire)) + (isAluminum(wire) ? ' AL' : '') : wire;
    const [x, y, anchor] = hasSixLeads(motor) ? [cx - 20, MOTOR_Y - 80, END] : [cx + 22, MOTOR_Y - 52, {}];
    if (!wireTooSmall({ fla: motor.fla, wire })) return text(x, y, name, 8, inks.accent, anchor);
    return text(x, y, name, 8, RED, BOLD, anchor) + text(x, y - 9, 'too small', 8, RED, anchor);
  }

  machine(): void {
    const [{ cx, motor }, { ink, soft, paper }, m] = [this, this.inks, MOTOR_Y];
    const desc = motor.desc.slice(0, 20);
    this.each(
      (x, phase) =>
        this.wire(`M${x} ${this.y}V${m - 34}L${cx + 8 * (phase - 1)} ${m - 22}v3`) +
        text(x + 2, m - 38, `T${phase + 1}`, 7.5, soft),
    );
    this.out.push(
      this.wireNote(),
      circle(cx, m, 22, stroked(ink, 1.8, paper)),
      text(cx, m + 5, 'M', 15, ink, BOLD, MIDDLE),
      text(cx, m + 38, motor.tag, 10, ink, BOLD, MIDDLE),
      text(cx, m + 50, `${motor.hp} HP · ${motor.volts} V`, 8.5, soft, MIDDLE),
      text(cx, m + 61, `FLA ${motor.fla ?? '—'} A`, 8.5, soft, MIDDLE),
      text(cx, m + 73, desc, sizeWithin(PW_COL - 6, desc, 8), soft, MIDDLE),
    );
  }
}

function motorCircuit(
  motors: Motor[],
  i: number,
  size: string,
  { byTag }: LadderAnalysis,
  inks: Inks,
): string[] {
  const motor = motors[i];
  const column = new Column(
    motor,
    PW_X0 + PW_COL * i,
    inks,
    tag => byTag.get(tag)?.find(({ T }) => T.coil)?.line,
    size,
  );
  column.taps();
  if (motor.disc) column.disconnect();
  if (motor.prot === 'fuse' || motor.prot === 'breaker') column.protection();
  if (motor.vfd) column.drive();
  else {
    const y = column.starter(i > 0 && !!secondStarter(motors[i - 1]));
    if (secondStarter(motor)) column.secondContactor(y, i < motors.length - 1);
    if (motor.ol) column.overload();
  }
  column.machine();
  return column.out;
}

/** It makes the direct voltage of the rails from what the transformer gives. */
function powerSupply(x: number, tag: string, { voltage }: ControlProject, inks: Inks): string[] {
  const { ink, soft, wire, paper } = inks;
  return [
    rect([x - 30, 240, 60, 34], stroked(ink, 1.4, paper)),
    text(x, 254, tag, 9.5, ink, BOLD, MIDDLE),
    text(x, 266, voltage, 8, soft, MIDDLE),
    path(`M${x - 12} 274v20M${x + 12} 274v20`, stroked(wire, 1.5)),
  ];
}

const railNames = (x: number, y: number, { railL, railR }: ControlProject, { ink, soft }: Inks): string[] => [
  text(x - 5, y, railL, 10, ink, BOLD, END),
  text(x + 5, y, railR, 10, ink, BOLD),
  text(x, y + 12, 'to control', 8, soft, MIDDLE),
];

/** Without a transformer the drawings do not say what feeds it. */
function loneSupply(project: ControlProject, supply: string, inks: Inks): string[] {
  const x = SHEET_W - 90;
  return [
    path(`M${x - 12} 220v20M${x + 12} 220v20`, stroked(inks.wire, 1.5)),
    text(x, 214, 'input: see nameplate', 8, inks.soft, MIDDLE),
    ...powerSupply(x, supply, project, inks),
    ...railNames(x, 306, project, inks),
  ];
}

function transformer(project: ControlProject, { xfmr }: PowerSheet, inks: Inks): string[] {
  const { ink, soft, wire, paper } = inks;
  const { supply } = feedOf(project);
  const [x, rails] = [SHEET_W - 90, supply ? 306 : 254];
  const winding = (y: number, bulge: number) =>
    path(`M${x - 12} ${y}${`q4 ${bulge} 8 0`.repeat(3)}`, stroked(ink, 1.5));
  // The leads end on the windings; a bar between them would read as a short of L1 and L2.
  const primary = `M${x - 10} 70V150l-2 4M${x + 10} 84V150l2 4`;
  const secondary = `M${x - 12} 178l2 4V240M${x + 12} 178l-2 4V240`;
  return [
    circle(x - 10, 70, 2.6, { fill: wire }),
    circle(x + 10, 84, 2.6, { fill: wire }),
    path(primary + secondary, stroked(wire, 1.5)),
    winding(154, 6),
    path(`M${x - 16} 164h32M${x - 16} 168h32`, stroked(ink, 1.5)),
    winding(178, -6),
    text(x + 22, 160, xfmr.tag, 9.5, ink, BOLD),
    text(x + 22, 171, `${xfmr.va} VA`, 8, soft),
    text(x + 22, 181, `${xfmr.pri}:${xfmr.sec} V`, 8, soft),
    rect([x - 14, 200, 8, 18], stroked(ink, 1.3, paper)),
    line(x - 10, 200, x - 10, 218, stroked(ink)),
    text(x - 18, 212, CONTROL_FUSE, 8, soft, END),
    ...(supply ? powerSupply(x, supply, project, inks) : []),
    ...railNames(x, rails, project, inks),
  ];
}

/** `selected` is the id of a motor. */
export function powerSVG(
  project: ControlProject,
  sheet: PowerSheet,
  analysis: LadderAnalysis,
  print = false,
  selected?: string | null,
): string {
  const [inks, { motors }, { xfmr, supply }] = [inksOf(print), sheet, feedOf(project)];
  const sizes = new Map(cableSchedule(project, project.vdMax).map(({ id, size }) => [id, size]));
  const marked = print ? -1 : motors.findIndex(motor => motor.id === selected);
  const highlight = { ...stroked(SELECTED, 1, SELECTED), 'fill-opacity': 0.1, rx: 6 };
  const none = 'No motors yet — click Motor Circuit on the ribbon to add one.';
  return framed(
    project,
    sheet,
    POWER_H,
    inks,
    heading(sheet, sheet.supply, inks),
    BUS.map(
      (y, i) =>
        line(70, y, SHEET_W - 30, y, stroked(inks.wire, 2)) +
        text(40, y + 4, `L${i + 1}`, 11, inks.ink, BOLD),
    ),
    marked < 0 ? '' : rect([PW_X0 + PW_COL * marked - 54, 104, 108, POWER_H - 130], highlight),
    motors.length ? '' : text(SHEET_W / 2, 250, none, 13, inks.soft, MIDDLE),
    motors.flatMap((motor, i) => motorCircuit(motors, i, sizes.get(motor.id)!, analysis, inks)),
    sheet.xfmr.on ? transformer(project, sheet, inks) : '',
    supply && !xfmr && sheet === sheetsOf(project, 'power')[0] ? loneSupply(project, supply, inks) : '',
  );
}
