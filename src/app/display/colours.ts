/** Selection and the thing under the pointer. */
export const COL = { sel: 0x2f8fff, hover: 0x7cc0ff };

/** Construction geometry and bend lines. */
export const AMBER = 0xf0b24a;
