// Function block diagrams and charts as Structured Text.
import {
  type ControlProject,
  type FbdBlock,
  type FbdSheet,
  parseRef,
  referencesOn,
  type SfcSheet,
  tagForm,
} from '../controls';
import {
  blocksById,
  blockType,
  constVal,
  fbdTags,
  feedsOf,
  idleValue,
  insOf,
  kindIn,
  kindOut,
  orderOf,
} from '../fbd';
import { blankComments, nodesOf, type Statement } from '../plcst';
import { actionOf, stepName, targetOf } from '../sfc';
import type { ConversionResult } from './ladder-to-st';
import { asName, heading, isTextName, numberTest, oneLine } from './operands';

const INFIX: Record<string, string> = {
  and: 'AND',
  or: 'OR',
  xor: 'XOR',
  add: '+',
  sub: '-',
  mul: '*',
  div: '/',
  gt: '>',
  ge: '>=',
  lt: '<',
  le: '<=',
  eq: '=',
  ne: '<>',
};

const variable = (name: string) => name.replace(/^(?=\d)/, '_');
const literal = (value: number | boolean) => String(value).toUpperCase();
const negated = (text: string) => (/^[\w.]+$|^\(.*\)$/.test(text) ? `NOT ${text}` : `NOT (${text})`);

function blockLines(block: FbdBlock, v: string, pins: string[]): string[] {
  const [i0, i1, i2] = pins;
  const { name } = blockType(block);
  const latch = (pin: string, to: string) => `IF ${pin} THEN ${v} := ${to}; END_IF;`;
  // A counter sees the edges of its input also while it is reset or loaded, and loses them.
  const pulse = `${v}_P := R_TRIG(${v}_E, ${i0});`;
  switch (block.type) {
    case 'not':
      return [`${v} := NOT ${i0};`];
    case 'sr':
      return [latch(i1, 'FALSE'), latch(i0, 'TRUE')];
    case 'rs':
      return [latch(i0, 'TRUE'), latch(i1, 'FALSE')];
    case 'rtrig':
    case 'ftrig':
      return [`${v} := ${name}(${v}_E, ${i0});`];
    case 'ton':
    case 'tof':
    case 'tp':
      return [`${v} := ${name}(${v}_T, ${i0}, ${i1});`];
    case 'ctu':
      return [
        pulse,
        `IF ${i1} THEN RES(${v}_C); END_IF;`,
        `${v} := CTU(${v}_C, ${v}_P AND ${negated(i1)} AND ${v}_C.ACC < 32767, ${i2});`,
      ];
    case 'ctd':
      return [
        pulse,
        `IF ${i1} THEN ${v}_CV := ${i2} + 0; ELSIF ${v}_P AND ${v}_CV > 0 THEN ${v}_CV := ${v}_CV - 1; END_IF;`,
        `${v} := ${v}_CV <= 0;`,
      ];
    case 'sel':
    case 'limit':
    case 'min':
    case 'max':
      return [`${v} := ${name}(${pins.join(', ')});`];
    default:
      return Object.hasOwn(INFIX, block.type) ? [`${v} := ${pins.join(` ${INFIX[block.type]} `)};`] : [];
  }
}

/** `left` tells, by name, what remains to be done by hand; it stands under the heading. */
const converted = ([first, ...lines]: string[], left: [string, string][]): ConversionResult => ({
  text: `${[first, ...[...new Map(left)].map(([name, why]) => `// ${oneLine(name)} ${why}`), ...lines].join('\n')}\n`,
  missed: [...new Map(left).keys()],
});

export function fbdToST(project: ControlProject, sheet: FbdSheet): ConversionResult {
  const [order, blocks, feedOf, tags] = [orderOf(sheet), blocksById(sheet), feedsOf(sheet), fbdTags(sheet)];
  const tagOf = (block: FbdBlock) => (block.tag ?? '').trim().toUpperCase();
  const written = new Set(tags.filter(tag => tag.write).map(tag => parseRef(tag.name)?.b));
  const holdsNumber = numberTest(project);
  // Named before any line is written: on a loop, a later block's variable holds the previous scan.
  // A tag that the diagram also writes is read once, at its block's turn.
  const named = order.filter(
    block =>
      blockType(block).group !== 'io' ||
      (block.type === 'in' && tagOf(block) && written.has(parseRef(tagOf(block))?.b)),
  );
  const names = new Map(
    named.map((block, i) => [block, variable(`${asName(sheet.name.toUpperCase())}_${i + 1}`)]),
  );
  const output = (block: FbdBlock, o: number): { text: string; isNumber: boolean } => {
    const v = names.get(block);
    if (block.type === 'const')
      return { text: literal(constVal(block)), isNumber: typeof constVal(block) === 'number' };
    if (block.type === 'in')
      return { text: v ?? (tagOf(block) || 'FALSE'), isNumber: holdsNumber(tagOf(block)) };
    const second = block.type === 'ctd' ? '_CV' : block.type === 'ctu' ? '_C.ACC' : '_T.ACC';
    return { text: v ? v + (o ? second : '') : 'FALSE', isNumber: kindOut(block, o) === 'n' };
  };
  const pinText = (block: FbdBlock, i: number) => {
    const wire = feedOf(block, i);
    const [source, idle, isNegated] = [
      wire && blocks.get(wire.a),
      idleValue(block, i, !!wire),
      block.neg?.includes(i),
    ];
    const { text, isNumber } = source
      ? output(source, wire!.o)
      : { text: literal(idle), isNumber: typeof idle === 'number' };
    const value = isNumber && (isNegated || kindIn(block, i) === 'b') ? `(${text} <> 0)` : text;
    return isNegated ? negated(value) : value;
  };
  const lines = order.flatMap(block => {
    const [v, pins] = [names.get(block), insOf(block).map((_, i) => pinText(block, i))];
    if (block.type === 'out') return tagOf(block) ? [`${tagOf(block)} := ${pins[0]};`] : [];
    if (!v) return [];
    return block.type === 'in' ? [`${v} := ${tagOf(block)};`] : blockLines(block, v, pins);
  });
  return converted(
    [heading(sheet.name, 'function block diagram'), ...lines],
    tags
      .filter(({ name }) => !isTextName(name))
      .map(({ name }) => [name, 'cannot be a name in Structured Text. Rename it.']),
  );
}

/** RETURN, or EXIT outside a loop. */
function endsEarly(action: Statement[]): boolean {
  const nodes = nodesOf(action);
  const looped = nodesOf(nodes.filter(({ k }) => k === 'for' || k === 'while' || k === 'repeat'));
  return nodes.some(node => node.k === 'return' || (node.k === 'exit' && !looped.includes(node)));
}

function leftOfChart(project: ControlProject, chart: SfcSheet, x: string): [string, string][] {
  const used = new Set(project.sheets.filter(sheet => sheet !== chart).flatMap(referencesOn));
  return chart.steps.flatMap((step, i) => {
    const [name, action] = [stepName(step), actionOf(step.action)];
    const left = Object.entries({ X: `${x} = ${i}`, T: `${x}_T while ${x} = ${i}` })
      .filter(([member]) => used.has(`${name}.${member}`))
      .map(([member, instead]): [string, string] => [
        `${name}.${member}`,
        `is read on another sheet, but only a chart writes it. Read ${instead} there.`,
      ]);
    if (action.ok && endsEarly(action.ast))
      left.push([`step ${name}`, 'leaves its action early, which here skips its transitions too.']);
    return left;
  });
}

export function sfcToST(project: ControlProject, sheet: SfcSheet): ConversionResult {
  const x = variable(`${tagForm(sheet.name)}_STEP`);
  const lines = [heading(sheet.name, 'sequential function chart')];
  // No tag tells how long this scan is, but a timer that is reset first does.
  if (sheet.steps.length)
    lines.push(`RES(${x}_SCAN); RTO(${x}_SCAN, TRUE, 2147483647);   // measures one scan`);
  lines.push(`CASE ${x} OF`);
  sheet.steps.forEach((step, i) => {
    // The members of the other steps read off and 0 here, with the chart or without it.
    const ownMember = new RegExp(`'[^'\\n]*'|\\b${stepName(step)}\\.([TX])\\b(?!\\s*:=)`, 'gi');
    const own = (text: string) =>
      text.replace(ownMember, (all, member?: string) =>
        !member || !stepName(step) ? all : /t/i.test(member) ? `${x}_T` : 'TRUE',
      );
    const action = own(step.action)
      .split('\n')
      .map(line => line.trim())
      .filter(Boolean);
    const transitions = step.trans.map((transition, k) => {
      const condition = own(blankComments(transition.cond).trim()) || 'FALSE';
      return `${k ? 'ELSIF' : 'IF'} ${condition} THEN ${x} := ${Math.max(0, targetOf(sheet, i, transition))}; ${x}_T := 0;`;
    });
    const tick = `${x}_T := ${x}_T + ${x}_SCAN.ACC;`;
    const end = transitions.length
      ? [`ELSE ${tick}`, 'END_IF;']
      : action.join().includes(`${x}_T`)
        ? [tick]
        : [];
    lines.push(
      `  ${i}:   // ${oneLine(step.name)}`,
      ...[...action, ...transitions, ...end].map(line => `    ${line}`),
    );
  });
  return converted([...lines, 'END_CASE;'], leftOfChart(project, sheet, x));
}
