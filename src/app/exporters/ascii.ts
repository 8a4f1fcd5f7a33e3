// Text in the making, as bytes. Strings for millions of numbers would take seconds to join.

export interface AsciiText {
  /** Plain ASCII only. */
  add(text: string): void;
  /** A whole number from 0 up. */
  count(n: number): void;
  bytes(): Uint8Array;
}

export function asciiText(): AsciiText {
  let bytes = new Uint8Array(1 << 16);
  let at = 0;
  function room(length: number) {
    if (at + length <= bytes.length) return;
    const more = new Uint8Array(2 * bytes.length + length);
    more.set(bytes);
    bytes = more;
  }
  return {
    add(text) {
      room(text.length);
      for (let i = 0; i < text.length; i++) bytes[at++] = text.charCodeAt(i);
    },
    count(n) {
      let digits = 1;
      for (let rest = n; rest >= 10; rest = Math.floor(rest / 10)) digits++;
      room(digits);
      at += digits;
      for (let i = 1, rest = n; i <= digits; i++, rest = Math.floor(rest / 10))
        bytes[at - i] = 48 + (rest % 10);
    },
    bytes: () => bytes.subarray(0, at),
  };
}
