/*
 * Draws small projects in both looks, stopped and after a scan, and checks the SVG that comes
 * back. Most tests read the texts out through an XML parser, so a drawing that is not well formed
 * fails before its words are compared. A ladder drawing is an array, with the frame at index 0,
 * line r at r + 1 and the run marks in the last piece, and several tests rely on those places.
 * Runs come from scanning a session, which is changed in place and can be scanned again.
 */
import { SaxesParser } from 'saxes';
import { expect, test } from 'vitest';
import { analyze, type ControlProject, ladders, newDevice, newSheet, sampleStartStop, TYPES } from '..';
import { ladder, projectOf, text } from '../ladders.test-kit';
import { newSession, type PlcSimSession, scanSession } from '../session';
import { ladderSVG, printedLadder, printedText, wrapN } from '.';
import { trendSVG } from './trend-chart';

const STYLES = ['plc', 'nema'] as const;

/** The texts of a drawing, read by a parser that refuses broken markup. */
function textsOf(markup: string | string[]): string[] {
  // The parser throws on malformed markup because no error handler is set.
  const [parser, texts] = [new SaxesParser(), [] as string[]];
  let inText = false;
  // `push` returns the new length, which is above 0, so one expression opens an empty entry and
  // sets the flag.
  parser.on('opentag', ({ name }) => name === 'text' && (inText = texts.push('') > 0));
  parser.on('closetag', ({ name }) => name === 'text' && (inText = false));
  // One text may arrive in several parts, for example around a coloured span, so the parts are
  // joined to the latest entry.
  parser.on('text', words => inText && (texts[texts.length - 1] += words));
  // XML allows a single root, so the pieces are wrapped in one `svg`.
  parser.write(`<svg>${[markup].flat().join('')}</svg>`).close();
  return texts;
}

const draw = (project: ControlProject, { sim }: { sim?: PlcSimSession | null } = {}, at = 0) =>
  ladderSVG(project, ladders(project)[at], analyze(project), sim);

/**
 * Passing an earlier session scans it once more and returns the same object.
 */
function scanned(project: ControlProject, sim: PlcSimSession = newSession()): PlcSimSession {
  scanSession(project, sim, 50);
  return sim;
}

function sample(style: ControlProject['style']) {
  const sheet = newSheet();
  const project = { ...projectOf(sheet), style };
  sampleStartStop(project, sheet);
  return project;
}

test('the schematic numbers its wires and names the lines of a coil’s contacts', () => {
  const project = sample('nema');
  // Sorted, so that the order in which the numbers are drawn does not matter.
  expect(textsOf(draw(project).at(-1)!).sort()).toEqual(['100', '100A', '100B', '102']);
  expect(textsOf(draw(project)[1])).toContain('101, 102');
});

test('rungs are numbered on from sheet to sheet, and only the last sheet ends', () => {
  const project = sample('plc');
  project.sheets.push(newSheet(2, 200));
  // The first sheet uses 0000 and 0001. The second has no rungs, so its End rung takes the next
  // number.
  const numbers = (at: number) => textsOf(draw(project, {}, at)).filter(word => /^\d{4}$|End/.test(word));
  expect([numbers(0), numbers(1)]).toEqual([
    ['0000', '0001'],
    ['0002', '(End)'],
  ]);
});

test.each(STYLES)('every type has a symbol in the look %s, stopped and running', style => {
  for (const [type, { kind }] of Object.entries(TYPES)) {
    // The routine is filled in because a subroutine box without one shows "?", which the pattern
    // below refuses.
    const device = { ...newDevice(projectOf(), type), routine: 'Sub' };
    const project = { ...projectOf(ladder({ [kind === 'out' ? '0:7' : '0:0']: device })), style };
    for (const sim of [null, scanned(project)])
      expect(draw(project, { sim }).join(''), type).not.toMatch(/\?|undefined|NaN|>false</);
  }
});

test('an operand shows its value while running', () => {
  const sheet = ladder({ '0:0': { type: 'geq', a: 'LEVEL', b: 50 } });
  const project: ControlProject = { ...projectOf(text('LEVEL := 36.5;'), sheet), style: 'nema' };
  const sim = scanned(project);
  expect(textsOf(draw(project))).toContain('LEVEL ≥ 50');
  expect(textsOf(draw(project, { sim }))).toContain('LEVEL=36.5 ≥ 50');
  // The PLC look sets the value in a span of its own with two decimals; the reader joins both
  // spans.
  expect(textsOf(draw({ ...project, style: 'plc' }, { sim }))).toContain('LEVEL 36.50');
});

test.each(STYLES)('%s: a press changes its own lines only; practice shows no power', style => {
  const project = sample(style);
  const sim = scanned(project);
  // Drawn to strings before the next scan, which alters the same session.
  const atRest = draw(project, { sim });
  sim.st.inputs.set('OL1', true);
  const changed = draw(project, { sim: scanned(project, sim) }).flatMap((piece, i) =>
    piece === atRest[i] ? [] : [i],
  );
  // Piece 1 is the first line; piece 21 is the last one, with the scan count.
  expect(changed).toEqual([1, 21]);
  expect(draw(project, { sim: { ...sim, blind: true } })[1]).not.toMatch(/#15a34a|#22c55e/);
  expect(atRest[1]).toMatch(/#15a34a|#22c55e/);
});

test.each(STYLES)('%s: texts of the project stay text', style => {
  // The quote would end an attribute, "<" would open a tag and "&" would begin an entity, so a
  // place that forgets to escape breaks the parse.
  const bad = '"><b&';
  const device = { tag: bad, desc: bad, addr: bad, color: bad, pos: bad as 'L', a: bad, expr: bad };
  const cells = {
    '0:0': { ...device, type: 'ss3' },
    '0:7': { ...device, type: 'light' },
    '1:7': { ...device, type: 'cpt' },
  };
  const sheet = ladder(cells, '', { name: bad, comments: { 0: bad } });
  const project = { ...projectOf(sheet), style, name: bad, railL: bad, company: bad };
  const sim = scanned(project);
  sim.st.fault = bad;
  expect(textsOf(draw(project, { sim }))).toContain(`FAULT: ${bad}`);
});

test('a long operand is set smaller, never cut', () => {
  const sheet = ladder({ '0:0': { type: 'geq', a: 'TANK_LEVEL_2', b: 1234567890 } });
  expect(textsOf(draw(projectOf(sheet)))).toEqual(expect.arrayContaining(['TANK_LEVEL_2', '1234567890']));
});

test('a printed ladder drops its empty end; a long one goes into columns between two rungs', () => {
  const printed = (rows: number, links = '') => {
    const sheet = ladder(
      Object.fromEntries(Array.from({ length: rows }, (_, r) => [`${r}:7`, `coil K${r}`])),
      links,
    );
    const { size, svg } = printedLadder(projectOf(sheet), sheet, analyze(projectOf(sheet)));
    // Each column is one shifted group, and what precedes the first group is the frame.
    const columns = svg.split('<g transform').slice(1);
    return [size[0] < 1500, ...columns.map(column => column.match(/>K\d+</g)!.length)];
  };
  expect([printed(4), printed(20), printed(20, '9:7')]).toEqual([
    [true, 4],
    [true, 10, 10],
    [true, 11, 9],
  ]);
});

test('a printed text loses no letter of a long line', () => {
  const code = `A := ${'1 + '.repeat(40)}2;`;
  const words = textsOf(printedText(projectOf(), text(code)).svg);
  expect(words.slice(3).join('')).toBe(code);
});

test('texts break at blanks and mark what is cut', () => {
  // The third line is first "fourtee"; as "nth" is left over, it is shortened to six letters and
  // the mark.
  expect(wrapN('one two three fourteenth', 7, 3)).toEqual(['one two', 'three', 'fourte…']);
});

test.each([
  [[5, 5], '6.16 5.58 5 4.42 3.84'],
  [[], '108 79 50 21 -8'],
])('the chart of %j is scaled %s', (values, labels) => {
  // Equal values still get a range, 3.84 to 6.16 in steps of 0.58; without values it runs from -8
  // to 108 in steps of 29.
  const hist = new Map([['N', values.map((v, i) => ({ t: 100 * i, v, b: false }))]]);
  expect(
    textsOf(trendSVG(['N'], hist, 200, 600))
      .slice(0, 5)
      .join(' '),
  ).toBe(labels);
});
