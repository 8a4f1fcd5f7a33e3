// The control rungs that a starter needs, written onto a ladder sheet.
import {
  type ControlProject,
  cellKey,
  freeLines,
  hasTwoStarters,
  highOverload,
  type LadderSheet,
  ladders,
  type Motor,
  nextTag,
} from '../../controls';

function writer(project: ControlProject, sheet: LadderSheet, r0: number, comment: string) {
  sheet.comments ??= {};
  sheet.comments[r0] = comment;
  const put = (r: number, c: number, type: string, tag: string, desc: string) => {
    sheet.cells[cellKey(r0 + r, c)] = { type, tag, desc };
  };
  return {
    put,
    button: (r: number, c: number, type: string, desc: string) =>
      put(r, c, type, nextTag(project, 'PB'), desc),
    link: (r: number, ...boundaries: number[]) =>
      sheet.links.push(...boundaries.map(b => ({ r: r0 + r, b }))),
  };
}

/** Two lines: STOP, START with its seal-in, overload, coil. */
export function startStopFor(
  project: ControlProject,
  sheet: LadderSheet,
  r0: number,
  starter: string,
  overload: string,
  label?: string,
): void {
  const { put, button, link } = writer(
    project,
    sheet,
    r0,
    `${starter} start / stop${label ? ` — ${label}` : ''}.`,
  );
  button(0, 0, 'pbnc', `${label || starter} STOP`);
  button(0, 1, 'pbno', `${label || starter} START`);
  put(1, 1, 'no', starter, 'SEAL-IN');
  if (overload) put(0, 3, 'ol', overload, 'OVERLOAD');
  put(0, 7, 'mcoil', starter, `${label || 'MOTOR'} STARTER`);
  link(0, 1, 2);
}

interface Pair {
  title: string;
  stop: string;
  overloads: string[];
  starters: [tag: string, words: string][];
}

/**
 * Four lines: two starters that lock each other out. STOP and the overloads stand once, ahead of both
 * branches: a relay has one 95/96, and wired into each branch it would join the two coils.
 */
function interlocked(project: ControlProject, sheet: LadderSheet, r0: number, pair: Pair): void {
  const tags = pair.starters.map(([tag]) => tag);
  const comment = `${pair.title}: ${tags.join(' and ')} interlock each other through their NC contacts.`;
  const { put, button, link } = writer(project, sheet, r0, comment);
  button(0, 0, 'pbnc', pair.stop);
  for (const [i, tag] of pair.overloads.entries()) if (tag) put(0, 1 + i, 'ol', tag, 'OVERLOAD');
  const c = 1 + pair.overloads.length;
  pair.starters.forEach(([tag, words], i) => {
    button(2 * i, c, 'pbno', words);
    put(2 * i + 1, c, 'no', tag, 'SEAL-IN');
    put(2 * i, c + 2, 'nc', tags[1 - i], 'INTERLOCK');
    put(2 * i, 7, 'mcoil', tag, words);
    link(2 * i, c, c + 1 + i);
  });
  link(1, c);
  // Both coils are decided at once, each while the other is still off: of two buttons, the first has to win.
  const first = sheet.cells[cellKey(r0, c)];
  put(2, c + 1, 'pbnc', first.tag, first.desc!);
}

export const forwardReverse = (
  project: ControlProject,
  sheet: LadderSheet,
  r0: number,
  forward = 'MF1',
  reverse = 'MR1',
  overload = 'OL1',
): void =>
  interlocked(project, sheet, r0, {
    title: 'Forward / reverse',
    stop: 'STOP',
    overloads: [overload],
    starters: [
      [forward, 'FORWARD'],
      [reverse, 'REVERSE'],
    ],
  });

/** Draws the motor's rungs on the first main sheet with room. Answers where, or null. */
export function drawControlRung(
  project: ControlProject,
  motor: Motor,
): { sheet: LadderSheet; r: number } | null {
  const { tag, starter, starter2 = '', ol } = motor;
  const lines = hasTwoStarters(motor) ? 5 : 3;
  const sheet = ladders(project).find(one => !one.routine && freeLines(one, lines) >= 0);
  if (!sheet) return null;
  const r = freeLines(sheet, lines);
  if (motor.kind === 'rev') forwardReverse(project, sheet, r, starter, starter2, ol);
  else if (motor.kind === 'twospeed') {
    interlocked(project, sheet, r, {
      title: `${tag} low / high`,
      stop: `${tag} STOP`,
      overloads: [ol, highOverload(motor)],
      starters: [
        [starter, `${tag} LOW`],
        [starter2, `${tag} HIGH`],
      ],
    });
  } else startStopFor(project, sheet, r, starter, ol, tag);
  return { sheet, r };
}
