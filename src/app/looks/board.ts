/** The green of solder mask, which a board has until the user gives it a look. */
export const BOARD_LOOK = { color: 0x1f6b3a, metalness: 0.1, roughness: 0.55 };
