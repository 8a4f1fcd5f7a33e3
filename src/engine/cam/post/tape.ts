// A long program, written byte by byte: a print has a million numbers, and as strings they take a second.
import { finite, POWERS } from './words';

/**
 * The ASCII codes of '0', '-' and '.'.
 */
const [ZERO, MINUS, POINT] = [48, 45, 46];
/** No number takes more. */
const ROOM = 32;

export class Tape {
  private bytes: Uint8Array;
  private length = 0;

  constructor(expected: number) {
    this.bytes = new Uint8Array(expected);
  }

  private need(more: number): void {
    if (this.length + more <= this.bytes.length) return;
    // Twice what is needed, so that a growing tape is seldom copied, and one that began with no
    // bytes can grow too.
    const longer = new Uint8Array(2 * (this.length + more));
    longer.set(this.bytes);
    this.bytes = longer;
  }

  /** ASCII alone. */
  write(text: string): void {
    this.need(text.length);
    for (let i = 0; i < text.length; i++) this.bytes[this.length++] = text.charCodeAt(i);
  }

  /** As `fixed` writes it. */
  fixed(value: number, decimals: number): void {
    const power = POWERS[decimals];
    // Counted in units of the last decimal: 12.0456 with 3 decimals is 12046 units, so 12 whole
    // and 46 behind the point.
    const units = Math.round(Math.abs(finite(value, 'A position or size in the toolpath')) * power);
    const whole = Math.floor(units / power);
    this.need(ROOM);
    // A value that rounds to 0 gets no minus: -0.0001 with 3 decimals is 0.000.
    if (value < 0 && units) this.bytes[this.length++] = MINUS;
    let digits = 1;
    for (let rest = whole; rest >= 10; rest = (rest / 10) | 0) digits++;
    this.digits(whole, digits);
    if (!decimals) return;
    this.bytes[this.length++] = POINT;
    this.digits(units - whole * power, decimals);
  }

  /**
   * Fills from the right and pads with zeros, so 46 in three places is 046. The caller must have
   * reserved the room. finite keeps numbers under 1e9, which fits the 32 bits of | 0.
   */
  private digits(number: number, count: number): void {
    const { bytes, length } = this;
    let rest = number | 0;
    for (let at = length + count - 1; at >= length; at--) {
      const tens = (rest / 10) | 0;
      bytes[at] = ZERO + rest - 10 * tens;
      rest = tens;
    }
    this.length += count;
  }

  toString(): string {
    // Only the part that was written; the rest of the buffer is spare.
    return new TextDecoder().decode(this.bytes.subarray(0, this.length));
  }
}
