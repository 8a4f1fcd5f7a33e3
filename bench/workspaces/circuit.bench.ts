// The circuit simulator beside ngspice, the autorouter, and the reading of a large symbol library.
import { spawnSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { autoroute, routingOf } from '../../src/engine/elec/router/autoroute.job';
import { randomBoard } from '../../src/engine/elec/router/boards.test-kit';
import { importFiles } from '../../src/engine/kicadlib';
import { circuitFrom } from '../../src/engine/spice/circuit';
import { schematicOf } from '../../src/engine/spice/circuits.test-kit';
import { netlistText } from '../../src/engine/spice/netlist';
import { simulate } from '../../src/engine/spice/simulate.job';
import { median, ms, report } from '../measure';

test('a transient of 100 nodes', () => {
  // An RC ladder with a diode at every fifth rung, driven hard enough for them to clip.
  const rung = (k: number) =>
    `R${k} R 20 n${k - 1} n${k}; C${k} C 10n n${k} GND${k % 5 ? '' : `; D${k} D 1N4148 n${k} GND`}`;
  // The source drives n0 and the rungs add n1 to n99, which makes the 100 nodes.
  const ladder = ['V1 VSRC SIN(0_5_500) n0 GND', ...Array.from({ length: 99 }, (_, k) => rung(k + 1))];
  const [circuit, options] = [circuitFrom(schematicOf(ladder.join('\n'))), { type: 'tran' }];
  const ours = median(() => simulate({ circuit, options }));
  report('100 nodes, 1,000 steps', ms(ours));

  // The control block has to stand before the closing .end, so it is put in its place and .end is
  // written again after it. The netlist goes in through standard input, and quit ends the process
  // so that spawnSync can return.
  const ngspice = (script: string) =>
    spawnSync('ngspice', ['-b'], {
      input: netlistText(circuit, '', options).replace('.end', `.control\nrun\n${script}\nquit\n.endc\n.end`),
      encoding: 'utf8',
    });
  // spawnSync does not throw for a program that is not there but sets error. The test then ends
  // here, with our own time reported and no voltages compared.
  if (ngspice('').error) return report('ngspice is not installed');
  // This time includes the start of the process and the reading of the netlist, while ours is the
  // simulation alone.
  const theirs = median(() => ngspice(''));
  report('ngspice on the same netlist', ms(theirs), `ours takes ${(ours / theirs).toFixed(2)} of that`);

  const result = simulate({ circuit, options });
  if (result.type !== 'tran') return;
  for (const node of ['n3', 'n50', 'n99']) {
    // linearize puts the results on even time steps, so that row k can be set against our sample k
    // below.
    const printed = ngspice(`linearize\nprint v(${node})`).stdout;
    // A row holds its number, perhaps the time, and the value, each followed by a tab. The last
    // column is taken: 12, 1.2e-5 and 0.5 give 0.5. Headings do not start with a number and a tab
    // and are passed over.
    const volts = [...printed.matchAll(/^\d+\t(?:\S+\t)?(\S+)\t$/gm)].map(found => Number(found[1]));
    // A sample without a printed row gives NaN, which Math.max hands on, and the expectation below
    // then fails.
    const apart = result.v.get(node)!.map((v, k) => Math.abs(v - volts[k]));
    // The largest gap is measured against the peak voltage, not point by point, so a crossing of
    // zero cannot blow up the share.
    const share = Math.max(...apart) / Math.max(...volts.map(Math.abs));
    report(`furthest from ngspice at ${node}`, `${(100 * share).toFixed(3)} %`);
    expect(share).toBeLessThan(0.01);
  }
});

test('routing', () => {
  const input = routingOf(randomBoard(1, 7, 5));
  // This first run supplies the counts for the label; the timed runs come after it.
  const { routed, total } = autoroute(input);
  report(`${routed} of ${total} airwires`, ms(median(() => autoroute(input), 3)));
});

test('a symbol library of 5 MB', () => {
  const font = '(effects (font (size 1.27 1.27)))';
  const pin = (k: number) =>
    `(pin input line (at 0 ${(2.54 * k).toFixed(2)} 0) (length 2.54)\n  (name "P${k}" ${font})\n  (number "${k}" ${font}))`;
  // The same 100 pins go into each of the 350 symbols, so the reader meets 35,000 pins.
  const pins = Array.from({ length: 100 }, (_, k) => pin(k)).join('\n');
  const parts = Array.from({ length: 350 }, (_, k) => `(symbol "U${k}" (symbol "U${k}_1_1" ${pins}))`);
  const text = `(kicad_symbol_lib ${parts.join('\n')})`;
  report(
    `reading ${(text.length / 1e6).toFixed(1)} MB`,
    ms(median(() => importFiles([{ name: 'a.kicad_sym', text }]), 3)),
  );
});
