// The printed page of a Structured Text routine.
import type { ControlProject, StSheet } from '../types';
import { SHEET_W } from './grid';
import { BOLD, leftText, line, MONO, rect } from './shapes';

export const stHeight = ({ code }: StSheet): number => Math.max(620, 110 + 13 * code.split('\n').length);

export function stSVG(project: ControlProject, sheet: StSheet): string {
  const height = stHeight(sheet);
  const what = `Structured Text routine${sheet.routine ? ' · subroutine' : ''} · ${project.name}`;
  const numbered = (text: string, i: number) =>
    leftText(24, 76 + 13 * i, String(i + 1), 8, '#888', MONO) +
    leftText(52, 76 + 13 * i, text.slice(0, 118), 9.5, '#000', MONO);
  return [
    rect([0, 0, SHEET_W, height], '#fff', ['#4b4b4b', 1]),
    rect([8, 8, SHEET_W - 16, height - 16], 'none', ['#000', 1.2]),
    leftText(24, 34, sheet.name, 15, '#000', BOLD),
    leftText(24, 50, what, 9.5, '#4b4b4b'),
    line(20, 58, SHEET_W - 20, 58, ['#000', 0.8]),
    ...sheet.code.split('\n').map(numbered),
  ].join('');
}
