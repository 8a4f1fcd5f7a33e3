/**
 * Fixed palettes for bodies, their lines, the ground grid and the view cube.
 */
export interface Theme {
  body: string;
  edge: string;
  /** Edge lines without faces behind them. */
  wire: string;
  gridMinor: string;
  /**
   * It may be missing, as `gridBorderOp` is in `light`, so a reader must cope with undefined.
   */
  gridMinorOp?: number;
  gridMajor: string;
  gridMajorOp?: number;
  gridBorder: string;
  gridBorderOp?: number;
  cubeFace: string;
  cubeText: string;
  cubeEdge: string;
}

/**
 * `setTheme` falls back to `dark` for a name not found here, so that key has to stay.
 */
export const THEMES: Record<string, Theme> = {
  dark: {
    body: '#8d9096',
    edge: '#111111',
    wire: '#b4bac4',
    gridMinor: '#626673',
    gridMinorOp: 0.3,
    gridMajor: '#9a9fad',
    gridMajorOp: 0.28,
    gridBorder: '#d5dae0',
    gridBorderOp: 0.48,
    cubeFace: '#c9ccd1',
    cubeText: '#5c6169',
    cubeEdge: '#8a8f97',
  },
  light: {
    body: '#b8bcc2',
    edge: '#1a1a1a',
    wire: '#1a1a1a',
    gridMinor: '#c3c9d1',
    gridMinorOp: 0.6,
    gridMajor: '#98a1ac',
    gridMajorOp: 0.7,
    gridBorder: '#7d858f',
    cubeFace: '#eef0f2',
    cubeText: '#6b7078',
    cubeEdge: '#9aa0a8',
  },
};
