// The wire list and the terminal plan as tables, and the labels that go with them.
import { escapeMarkup } from '../../../base/escape';
import { capital, listInWords } from '../../../base/words';
import { closedInputs, type ControlProject, ioList, secondStarter } from '../../controls';
import { feedOf } from '../feed';
import { motorsOf } from '../motors/motor';
import { inTag, printPage, ruledTable } from '../paper';
import { doorParts, PLC_TAG } from './devices';
import { contactNotes, type TerminalPlanRow, terminalPlan, wireList, wiringIssues } from './wire-list';

export const TERMINAL_HEADS = ['Terminal', 'Wire', 'Panel side', 'Outside', 'Goes to'];

/** What a builder has to know of a controller, and no row tells. */
function controllerNotes(project: ControlProject): string[] {
  const points = ioList(project);
  if (!points.length) return [];
  const pairs = motorsOf(project)
    .filter(motor => secondStarter(motor) && points.some(({ tag }) => tag === motor.starter))
    .map(({ starter, starter2 }) => `${starter} / ${starter2}`);
  return [
    `The supply and the commons of ${PLC_TAG} are not listed: wire them by its manual.`,
    ...closedInputs(points),
    pairs.length > 0 &&
      `Only the program keeps ${pairs.join(', ')} from closing together: interlock the contactors as well.`,
  ].filter(note => note !== false);
}

function supplyNotes(project: ControlProject): string[] {
  const { xfmr, supply } = feedOf(project);
  return supply && !xfmr ? [`What feeds ${supply} is not listed: wire its input by its nameplate.`] : [];
}

/** A rail hops from device to device, in and out of the panel: a bridge keeps it whole where one is unplugged. */
function bridgeNotes({ railL, railR }: ControlProject, plan: TerminalPlanRow[]): string[] {
  const bridges = [railL, railR].flatMap(rail => {
    const [first, ...more] = plan.flatMap(({ wire, terminal }) => (wire === rail ? terminal : []));
    const numbers = more.map(terminal => terminal.slice(terminal.lastIndexOf('-') + 1));
    return more.length ? `${listInWords([first, ...numbers])}: ${rail}` : [];
  });
  return bridges.length
    ? [`Bridge on the strip, so that a rail stays whole when a device is unplugged: ${bridges.join('; ')}.`]
    : [];
}

export function wiringTables(project: ControlProject) {
  const rows = wireList(project);
  const plan = terminalPlan(project, 'TB1', rows);
  return {
    wires: rows.map(row => [row.wire, row.from, capital(row.fromLoc), row.to, capital(row.toLoc), row.line]),
    terminals: plan.map(row => [row.terminal, row.wire, row.inside, row.field, capital(row.where)]),
    warnings: wiringIssues(project).map(({ msg }) => msg),
    notes: [
      ...supplyNotes(project),
      ...bridgeNotes(project, plan),
      ...controllerNotes(project),
      ...contactNotes(project),
    ],
  };
}

function tablesHTML(project: ControlProject): string {
  const { wires, terminals, warnings, notes } = wiringTables(project);
  return [
    inTag('h2', `${project.name} — Wire list`),
    ...warnings.map(warning => inTag('p', `⚠ ${warning}`)),
    ...notes.map(note => inTag('p', note)),
    ruledTable(['Wire', 'From', 'Loc', 'To', 'Loc', 'Line'], wires),
    inTag('h2', 'Terminal plan — TB1'),
    ruledTable(TERMINAL_HEADS, terminals),
  ].join('');
}

/** To be put behind the printed sheets. */
export const reportTables = (project: ControlProject): string =>
  `<section style="break-before:page">${tablesHTML(project)}</section>`;

export const wireListHTML = (project: ControlProject): string =>
  printPage(`${project.name} wire list`, 'portrait', tablesHTML(project));

/** Letters of 11 px that fit the markers of each kind. */
const ROOM = { wires: 11, terminals: 8, plates: 18 };

/** Broken behind a sign, never inside a word; a word that is too long is set smaller. */
function marker(label: string, room: number): string {
  const words = label.split(/(?<=[-:./_ ])/);
  const longest = Math.max(...words.map(word => word.length));
  const style = longest > room ? ` style="font-size:${Math.floor((100 * room) / longest)}%"` : '';
  const text = words.map(escapeMarkup).join('<wbr>');
  return `<div${style}>${words.length > 1 ? `<span>${text}</span>` : text}</div>`;
}

const LABELS = `
  .labels { display: grid; grid-template-columns: repeat(var(--across), minmax(0, 1fr)); gap: 3mm }
  .labels div { display: grid; place-items: center; padding: 2mm 1mm; break-inside: avoid; text-align: center;
    font: 700 11px 'DejaVu Sans Mono', monospace }
  .wires { --across: 8 } .wires div { border: 1px dashed #000 }
  .terminals { --across: 10 } .terminals div { border: 0.5px solid #000 }
  .plates { --across: 4 }
  .plates div { box-sizing: border-box; height: 16mm; border: 1.5px solid #000; border-radius: 2mm;
    font: 700 13px 'Liberation Sans', Arial, sans-serif }`;

export function labelsHTML(project: ControlProject): string {
  const rows = wireList(project);
  const grid = (kind: keyof typeof ROOM, labels: string[]) =>
    `<div class="labels ${kind}">${labels.map(label => marker(label, ROOM[kind])).join('')}</div>`;
  const wires = [...new Set(rows.map(row => row.wire))].flatMap(wire => [wire, wire]);
  const terminals = terminalPlan(project, 'TB1', rows).map(row => row.terminal.replace('TB1-', ''));
  const plates = doorParts(project).map(({ desc, tag }) => (desc || tag).toUpperCase());
  const body = [
    inTag('h2', 'Wire markers'),
    inTag('p', 'Two per wire (one for each end). Print on sleeve / label stock or cut out.'),
    grid('wires', wires),
    inTag('h2', 'Terminal markers — TB1'),
    grid('terminals', terminals),
    inTag('h2', 'Door nameplates'),
    inTag('p', 'Legend plates for 22 mm operators.'),
    grid('plates', plates),
  ];
  return printPage(`${project.name} labels`, 'portrait', body.join(''), LABELS);
}
