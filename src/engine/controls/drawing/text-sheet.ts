// The printed page of a Structured Text routine.
import { line, rect, stroked } from '../../../base/svg';
import type { ControlProject, StSheet } from '../types';
import { inColumns, type PrintedPage, shifted } from './columns';
import { BOLD, MONO, leftText } from './lettering';

const PITCH = 13;
const MOST_LETTERS = 118;
const LETTER = 5.75;

export const stHeight = ({ code }: StSheet): number => Math.max(620, 110 + PITCH * code.split('\n').length);

/** A line that is too long goes on below, without a number. */
const printedLines = (code: string): [number: string, text: string][] =>
  code
    .split('\n')
    .flatMap((text, i) =>
      Array.from({ length: Math.ceil(text.length / MOST_LETTERS) || 1 }, (_, k): [string, string] => [
        k ? '' : String(i + 1),
        text.slice(k * MOST_LETTERS, (k + 1) * MOST_LETTERS),
      ]),
    );

export function printedText(project: ControlProject, sheet: StSheet): PrintedPage {
  const lines = printedLines(sheet.code);
  const widest = lines.reduce((most, [, text]) => Math.max(most, text.length), 0);
  const { columns, size } = inColumns({
    count: lines.length,
    pitch: PITCH,
    width: 72 + LETTER * widest,
    margins: 90,
  });
  const [width, height] = size;
  const what = `Structured Text routine${sheet.routine ? ' · subroutine' : ''} · ${project.name}`;
  const numbered = ([number, text]: string[], i: number) =>
    leftText(24, 76 + PITCH * i, number, 8, '#888', MONO) +
    leftText(52, 76 + PITCH * i, text, 9.5, '#000', MONO);
  const svg = [
    rect([0, 0, width, height], stroked('#4b4b4b', 1, '#fff')),
    rect([8, 8, width - 16, height - 16], stroked('#000', 1.2)),
    leftText(24, 34, sheet.name, 15, '#000', BOLD),
    leftText(24, 50, what, 9.5, '#4b4b4b'),
    line(20, 58, width - 20, 58, stroked('#000', 0.8)),
    ...columns.map(({ from, to }, i) =>
      shifted((i * width) / columns.length, 0, lines.slice(from, to).map(numbered).join('')),
    ),
  ].join('');
  return { size, svg };
}
