// A program while it is written: its lines, its coordinate system, and what the control is known to hold.
import type { Vec3 } from '../../../base/vec';
import { wcsSign } from '../records';
import type { Box, CamOperation, CamSetup, CamTool, Toolpath } from '../types';
import type { Dialect } from './dialects';
import { fixed, unheard } from './words';

/** One operation, with its numbers checked. */
export interface Step {
  op: CamOperation;
  tool: CamTool;
  path: Toolpath;
  n: number;
  rpm: number;
  feed: number;
  plunge: number;
}

const PAGE = 1000;
/** Between the stock's top and the tip, on the way to the next operation. */
const ROOM = 10;
/** A tool that hangs no lower than this is not in the way. */
const SHALLOW = 2;

export class Program {
  /** Joined in pages as they fill: half a million loose lines keep the garbage collector busy. */
  private readonly pages: string[] = [];
  private lines: string[] = [];
  private block = 0;
  private readonly labels = new Map<string, number>();
  readonly linuxcnc: boolean;
  /** −1 when the work system is turned half round about Z. */
  readonly sign: number;
  /** The height for tool changes and the end, as a Z word's value in millimetres. */
  clearance: number;

  tool: CamTool | null = null;
  /** 0 while the spindle stands. */
  rpm = 0;
  coolant = '';
  lastFeed = '';
  angle = 0;
  lathePlane = false;
  rotary = false;
  /** Tools have been beside the stock, or deep in it. */
  private hasRoomBelow = false;
  /** The lathe tool has not moved yet. */
  besideBar = false;
  /** Where the turret can turn, while a lathe tool stands at the part. */
  retreat: string[] = [];

  constructor(
    readonly setup: CamSetup,
    readonly stock: Box,
    private readonly origin: Vec3,
    readonly dialect: Dialect,
    readonly inches: boolean,
  ) {
    this.linuxcnc = dialect.id === 'linuxcnc';
    this.sign = wcsSign(setup);
    this.clearance = this.overStock;
  }

  get overStock(): number {
    return this.stock.max[2] + ROOM - this.origin[2];
  }

  /** To be told of each operation that was written. */
  wasAt({ moves }: Toolpath): void {
    const { min, max } = this.stock;
    this.hasRoomBelow ||= moves.some(
      ({ x, y, z }) => z < max[2] - SHALLOW || x < min[0] || x > max[0] || y < min[1] || y > max[1],
    );
  }

  /**
   * After this change of tools its tip may stand beside the stock: touched off on the table, or longer than the
   * last. How long it is on the machine, the library need not know.
   */
  standsLow(next: CamTool): boolean {
    if (this.dialect.changesAtTop) return false;
    if (this.rotary) return true;
    if (this.stock.max[2] - this.origin[2] > 1e-6) return true;
    if (!this.dialect.iso || !this.tool) return false;
    return this.hasRoomBelow || next.length - this.tool.length > ROOM;
  }

  write(...lines: string[]): void {
    for (const line of lines) {
      if (this.lines.length === PAGE) {
        this.pages.push(this.lines.join('\n'));
        this.lines = [];
      }
      const { iso, tape } = this.dialect;
      const numbered = tape && line && line !== '%' && line[0] !== '(';
      const text = iso || !line.includes('(') ? line : unheard(line);
      this.lines.push(numbered ? `N${(this.block += 10)} ${text}` : text);
    }
  }

  get text(): string {
    return [...this.pages, this.lines.join('\n')].join('\n');
  }

  /** Millimetres in the program's unit, with the decimals of either. */
  size(mm: number, decimals = 3, inchDecimals = 4): string {
    return this.inches ? fixed(mm / 25.4, inchDecimals) : fixed(mm, decimals);
  }

  x(x: number): string {
    return this.size((x - this.origin[0]) * this.sign);
  }
  y(y: number): string {
    return this.size((y - this.origin[1]) * this.sign);
  }
  z(z: number): string {
    return this.size(z - this.origin[2]);
  }
  xy({ x, y }: { x: number; y: number }): string {
    return `X${this.x(x)} Y${this.y(y)}`;
  }
  xyz(point: { x: number; y: number; z: number }): string {
    return `${this.xy(point)} Z${this.z(point.z)}`;
  }
  perMinute(feed: number): string {
    return this.size(feed, 0, 2);
  }

  /** The F word, unless the control holds that feed already. */
  feedWord(feed: string): string {
    if (feed === this.lastFeed) return '';
    if (!(Number(feed) > 0)) throw new Error('A feed has to be more than 0');
    this.lastFeed = feed;
    return ` F${feed}`;
  }

  /** An O word that the program has not used yet: the control refuses one that comes twice. */
  label(name: string): string {
    const n = (this.labels.get(name) ?? 0) + 1;
    this.labels.set(name, n);
    return `o<${name}${n > 1 ? `_${n}` : ''}>`;
  }

  rise(to = this.clearance): void {
    this.write(`G0 Z${this.size(to)}`);
  }

  stop(): void {
    this.write('M5', 'M9');
    [this.rpm, this.coolant] = [0, ''];
  }

  cool({ coolant }: CamOperation): void {
    const code = coolant === 'flood' ? 'M8' : coolant === 'mist' ? 'M7' : '';
    if (code === this.coolant) return;
    if (this.coolant) this.write('M9');
    if (code) this.write(code);
    this.coolant = code;
  }
}
