/** Selection and the thing under the pointer. */
export const COL = { sel: 0x2f8fff, hover: 0x7cc0ff };

/** Picks that the model no longer has. */
export const RED = 0xe5484d;

/** Construction geometry and bend lines. */
export const AMBER = 0xf0b24a;
