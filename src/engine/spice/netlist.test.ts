import { expect, test } from 'vitest';
import { circuitFrom } from './circuit';
import { schematicOf } from './circuits.test-kit';
import { netlistText } from './netlist';
import type { CircuitSimOptions } from './types';

const linesOf = (circuit: string, options: CircuitSimOptions = {}, title = '') =>
  netlistText(circuitFrom(schematicOf(circuit)), title, options).split('\n');

test('every kind of part has its card', () => {
  const circuit = `+5V; B1 BAT 9 N$1 GND; r5 R 4k7 N$1 a; S1 SW - a -; I1 ISRC SQUARE(0_5_1k) a GND; D1 LED red a GND; D2 D 5V1 GND a
    Q1 PNP 2N3906 a GND +5V; Q2 NMOS 2N7000 a +5V GND; U1 VREG 7805 N$1 o GND; U2 IC8 741 - o a - - a - -`;
  expect(linesOf(circuit)).toEqual([
    '* Kelderon schematic',
    'V__5V_ P5V 0 DC 5',
    'VB1 NN1 0 DC 9',
    'r5 NN1 a 4.7e+3',
    'RS1 a S1_2 1e+9',
    'I1 0 a PULSE(0 5 0 0.000001 0.000001 0.0005 0.001)',
    'D1 a 0 D_D1',
    'D2 0 a D_D2',
    'Q1 0 a P5V Q_Q1',
    'MQ2 P5V a 0 0 M_Q2 L=1u W=1u',
    'BU1 o 0 V=min(5, max(V(NN1,0)-2, 0))',
    'BU1_2 NN1 0 I=-I(BU1)',
    'EU2 a 0 a o 1e5',
    '.model D_D1 D(IS=1e-18 N=2)',
    '.model D_D2 D(IS=2.52e-9 N=1.752 BV=5.1 IBV=0.005 NBV=1)',
    '.model Q_Q1 PNP(IS=1.4e-15 BF=180 BR=4)',
    '.model M_Q2 NMOS(LEVEL=1 VTO=2.1 KP=0.14 LAMBDA=0.01)',
    '.op',
    '.end',
    '',
  ]);
});

test('names that SPICE would take for one stay apart', () => {
  expect(linesOf('B1 BAT 9 out GND; D/1 D - out OUT; D.1 LED red OUT GND').slice(2, 6)).toEqual([
    'D_1 out OUT_2 D_D_1',
    'D_1_2 OUT_2 0 D_D_1_2',
    '.model D_D_1 D(IS=2.52e-9 N=1.752)',
    '.model D_D_1_2 D(IS=1e-18 N=2)',
  ]);
});

test('a net named AC and a triangle wave are written so that ngspice reads them as meant', () => {
  expect(linesOf('V1 VSRC PULSE(0_5_0_1m_1m_0_2m) AC GND')[1]).toBe(
    'V1 AC_2 0 PULSE(0 5 0 0.001 0.001 1e-12 0.002)',
  );
});

test('the analysis is the one that is set, and a title cannot add cards', () => {
  const circuit = 'B1 BAT 5 a GND';
  expect(linesOf(circuit, { type: 'tran', start: 'zero' })).toContain('.tran 1e-5 1e-2 uic');
  expect(linesOf(circuit, { type: 'ac' }, 'x\n.control\r').slice(0, 3)).toEqual([
    '* x .control ',
    'VB1 a 0 DC 5 AC 1',
    '.ac dec 20 1e+1 1e+6',
  ]);
});
