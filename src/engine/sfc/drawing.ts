// A chart as SVG text: its steps one below the other, each with its action beside it and its transitions under it.
import { escapeMarkup } from '../../base/escape';
import { COLOURS, frame, inkOf, label, type Span, shortened } from '../controls/sheet-drawing';
import type { PlcSimState } from '../controls/tags/state';
import type { Problem, SfcSheet, SfcStep } from '../controls/types';
import { targetOf } from './chart';

/**
 * `st` supplies the active step and its run error, `sel` is the id of the selected step, and
 * `problems` come from the check of the chart. With `print`, problem messages and the colours of
 * targets are left out.
 */
export interface SfcView {
  print?: boolean;
  st?: PlcSimState | null;
  sel?: string | null;
  problems?: Problem[];
}

export const CHART_WIDTH = 1080;
/** The margins of the steps inside the frame. */
export const MARGIN = { x: 40, y: 60 };
export const STEP_HEIGHT = 64;
/** From a step's box down to its transition bar. */
export const TO_BAR = 31;
/**
 * A pitch of 126 leaves 62 below a box of 64, which puts the transition bar, 31 down, halfway to
 * the next box. `Sfc.stepAt` has its own x limits of 40 and 770 around these columns, so they must
 * be changed together.
 */
const [PITCH, LEFT, WIDTH, ACTION, ACTION_WIDTH] = [126, 60, 250, 340, 420];
const MIDDLE = LEFT + WIDTH / 2;
const { grey, orange, green, lit, red, blue } = COLOURS;

/**
 * Measured inside the margins. `Sfc.stepAt` uses it too, which keeps presses in line with the
 * drawing.
 */
export const stepTop = (i: number): number => 20 + PITCH * i;
export const sheetH = (sheet: SfcSheet): number => 120 + PITCH * sheet.steps.length;

/**
 * Blank lines are dropped before counting, so an action with five written lines shows three and
 * "+2 more".
 */
function actionSVG({ action }: SfcStep, y: number, ink: string): string[] {
  const lines = action.split('\n').filter(line => line.trim());
  return [
    `<path d="M${LEFT + WIDTH} ${y + STEP_HEIGHT / 2}H${ACTION}" stroke="${ink}"/>`,
    `<rect x="${ACTION}" y="${y}" width="${ACTION_WIDTH}" height="${STEP_HEIGHT}" fill="#fff" stroke="${ink}"/>`,
    ...lines
      .slice(0, 3)
      .map((line, k) =>
        label(ACTION + 10, y + 18 + 16 * k, shortened(line, 54), { fill: ink, size: 12, mono: true }),
      ),
    lines.length
      ? ''
      : label(ACTION + 10, y + 36, 'no action: nothing is switched in this step', { fill: grey, size: 12 }),
    lines.length > 3
      ? label(ACTION + ACTION_WIDTH - 5, y + 60, `+${lines.length - 3} more`, {
          fill: grey,
          size: 10,
          anchor: 'end',
        })
      : '',
  ];
}

function transitionsSVG(sheet: SfcSheet, i: number, print?: boolean): string[] {
  const [{ trans }, bottom, ink] = [sheet.steps[i], stepTop(i) + STEP_HEIGHT, inkOf(print)];
  // The line runs on to the next box. Under the last step it is a stub of 37, just past the bar,
  // or nothing when there are no transitions.
  const length = i < sheet.steps.length - 1 ? PITCH - STEP_HEIGHT : trans.length && 37;
  const texts = trans.map((transition, k) => {
    // A missing target is shown with a question mark, and one other than the next step by its
    // name. The next step needs no arrow because the line leads there; the last step's default
    // target is the first step, so that one is named.
    const target = targetOf(sheet, i, transition);
    const spans: Span[] = [shortened(transition.cond, 40) || '(no condition)'];
    if (target < 0) spans.push({ text: `  → ${transition.to} ?`, fill: print ? ink : red });
    else if (target !== i + 1)
      spans.push({ text: `  → ${sheet.steps[target].name}`, fill: print ? ink : blue });
    // Centres the texts on the bar: three transitions sit at -15, 0 and +15 from it.
    return label(MIDDLE + 26, bottom + TO_BAR + 4 + 15 * (k - (trans.length - 1) / 2), spans, {
      fill: ink,
      size: 12,
      mono: true,
    });
  });
  return [
    length ? `<path d="M${MIDDLE} ${bottom}v${length}" stroke="${ink}" stroke-width="1.6"/>` : '',
    trans.length ? `<path d="M${MIDDLE - 16} ${bottom + TO_BAR}h32" stroke="${ink}" stroke-width="3"/>` : '',
    ...texts,
  ];
}

function stepSVG(sheet: SfcSheet, i: number, { print, st, sel, problems }: SfcView): string[] {
  const [step, y, ink] = [sheet.steps[i], stepTop(i), inkOf(print)];
  const [chart, failure] = [st?.sfc.get(sheet.id), st?.stErr.get(sheet.id)];
  const [active, selected] = [chart?.at === i, step.id === sel];
  // A problem found by the check goes before a failure from the run, which counts just for the
  // step it names.
  const problem =
    problems?.find(({ id }) => id === step.id)?.msg ?? (failure?.step === step.id ? failure.error : '');
  // Selection hides the colour of a problem, and a problem that of the active step. An active step
  // can still be told by its fill and its state text.
  const stroke = selected ? orange : problem ? red : active ? green : ink;
  // `chart` is certain to exist here, since `active` compares its `at` with an index. A `t` of
  // 3200 reads as 3.2 s.
  const state = active ? `ACTIVE · ${(chart!.t / 1000).toFixed(1)} s` : `step ${i + 1}`;
  return [
    ...transitionsSVG(sheet, i, print),
    ...actionSVG(step, y, ink),
    `<rect data-step="${escapeMarkup(step.id)}" x="${LEFT}" y="${y}" width="${WIDTH}" height="${STEP_HEIGHT}" rx="3" fill="${active ? lit : '#fff'}" stroke="${stroke}" stroke-width="${selected || active ? 3 : 1.6}"/>`,
    i
      ? ''
      : `<rect x="${LEFT + 5}" y="${y + 5}" width="${WIDTH - 10}" height="${STEP_HEIGHT - 10}" fill="none" stroke="${ink}"/>`,
    label(MIDDLE, y + 30, shortened(step.name, 22) || '(no name)', {
      fill: ink,
      size: 15,
      mono: true,
      bold: true,
      anchor: 'middle',
    }),
    label(MIDDLE, y + 48, state, { fill: active ? green : grey, bold: active, anchor: 'middle' }),
    problem && !print ? label(ACTION + ACTION_WIDTH + 10, y + 36, shortened(problem, 46), { fill: red }) : '',
  ];
}

export function sfcSVG(sheet: SfcSheet, view: SfcView = {}): string {
  const parts = sheet.steps.flatMap((_, i) => stepSVG(sheet, i, view));
  // The hint is for the screen; an empty chart prints as a bare frame.
  if (!parts.length && !view.print)
    parts.push(label(500, 30, 'No steps yet. SFC › Add Step.', { fill: grey, size: 14, anchor: 'middle' }));
  const paper = frame(sheet, 'Sequential function chart', [CHART_WIDTH, sheetH(sheet), 40, 32], view.print);
  // Shifts the chart by the margins, which `Sfc.stepAt` takes off again.
  return `${paper}<g transform="translate(${MARGIN.x} ${MARGIN.y})">${parts.join('')}</g>`;
}
