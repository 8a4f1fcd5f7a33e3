// The board's paper follows the window's theme.
import { theme } from '../../app/shell/theme';
import { onPaper, rgbText } from '../../engine/draft/colors';
import type { DraftColor } from '../../engine/draft/types';

/** `pen` is what stands out on it, as red, green and blue. */
const PAPERS = {
  dark: { fill: '#1f242b', minor: '#2a3038', major: '#3a424d', pen: '255,255,255' },
  light: { fill: '#ffffff', minor: '#e6e9ee', major: '#c9ced6', pen: '0,0,0' },
};

export const paper = () => PAPERS[theme()];
export const inkOf = (color: DraftColor): string => rgbText(onPaper(color, theme() === 'dark'));
