// The built-in devices, in the order of the part library.
import type { Device, DeviceSymbol, Footprint } from '../types';
import {
  axial,
  chipFootprint,
  chips,
  dipFootprint,
  FOOTPRINTS,
  headerFootprint,
  led,
  radials,
  soicFootprint,
  sot23,
  terminal,
  to92,
  to220,
} from './footprints';
import { hdrSym, icSym, railSym, SYMBOLS } from './symbols';

// biome-ignore format: the columns of the table below
const device = (
  id: string, name: string, prefix: string, cat: string, value: string,
  symbol: DeviceSymbol, footprints: Footprint[] = [], fp: string | null = footprints[0]?.id ?? null,
): Device => ({ id, name, prefix, cat, value, symbol, footprints, fp });

/**
 * The plain header comes first in the list, and `device` takes the first package as the default,
 * so the packages in `more` are alternatives: HDR2 starts as 1X2 and also offers TERM-5.08-2.
 * Every package given here must number its pads 1 to n like the header, since the library test
 * compares them with the pins of the symbol.
 */
const header = (n: number, ...more: Footprint[]) =>
  device(`HDR${n}`, `Pin header 1×${n}`, 'J', 'Connector', '', hdrSym(n), [headerFootprint(n), ...more]);

/**
 * `n` has to be even, because both packages halve it to get the pins of a side: with 8 there are 4
 * on each. The DIP stands first and so becomes the default, DIP-8 for IC8. `value` is just the
 * initial value of the part and has no influence on the pins or the pads.
 */
const ic = (n: number, value: string) =>
  device(`IC${n}`, `IC, ${n} pins (DIP / SOIC)`, 'U', 'Integrated circuit', value, icSym(n), [
    dipFootprint(n),
    soicFootprint(n),
  ]);

/** American types have their legs one way round, the European BC types the other. */
const bipolars = () => [to92(), to92(['C', 'B', 'E'], 'TO-92-CBE')];

/**
 * The id serves as name and value too. No footprints are passed, so the list is empty and `fp`
 * becomes null, which keeps supplies out of checks that go through the packages. The registry puts
 * imported devices in front of the row with the id GND, so GND has to stay in the table as the
 * first supply; without it the search gives -1 and the splice would land before the last row.
 */
const supply = (id: string, symbol = railSym(id)): Device => ({
  ...device(id, id, 'SUPPLY', 'Supply', id, symbol),
  supply: true,
});

// biome-ignore format: a table
export const BUILT_IN: readonly Device[] = [
  device('R', 'Resistor', 'R', 'Passive', '10k', SYMBOLS.R,
    [...chips(), axial('AXIAL-0.4', 10.16, 'Axial 0.4" (10.16 mm)'), axial('AXIAL-0.3', 7.62, 'Axial 0.3" (7.62 mm)')], '0805'),
  device('C', 'Capacitor', 'C', 'Passive', '100n', SYMBOLS.C, [...chips(), ...radials()], '0805'),
  device('CPOL', 'Capacitor, polarized', 'C', 'Passive', '10u', SYMBOLS.CPOL, [...radials(['+', '-']), chips(['+', '-'])[2]]),
  device('L', 'Inductor', 'L', 'Passive', '10u', SYMBOLS.L, [...chips(), axial('AXIAL-0.4', 10.16, 'Axial 0.4"')], '0805'),
  // The legs of a DO-41 are up to 0.86 mm thick.
  device('D', 'Diode', 'D', 'Semiconductor', '1N4148', SYMBOLS.D,
    [axial('DO-41', 10.16, 'DO-41 (10.16 mm)', ['A', 'C'], 1), axial('DO-35', 7.62, 'DO-35 (7.62 mm)', ['A', 'C']), FOOTPRINTS.SMA]),
  device('LED', 'LED', 'D', 'Semiconductor', 'red', SYMBOLS.LED,
    [led(5, 1.8, 0.9, 8.6), led(3, 1.6, 0.8, 5.3), chipFootprint('0805', 2, 1.25, 1, 1.25, 0.8, ['A', 'C'])]),
  device('NPN', 'Transistor NPN', 'Q', 'Semiconductor', '2N3904', SYMBOLS.NPN,
    [...bipolars(), sot23(['B', 'E', 'C'], [[-1.5, 0.3, -1.5, -0.3], [1.5, 0.3, 1.5, -0.3]])]),
  device('PNP', 'Transistor PNP', 'Q', 'Semiconductor', '2N3906', SYMBOLS.PNP, bipolars()),
  device('NMOS', 'MOSFET N-channel', 'Q', 'Semiconductor', 'IRLZ44N', SYMBOLS.NMOS, [to220(['G', 'D', 'S']), sot23(['G', 'S', 'D'])]),
  device('SW', 'Pushbutton switch', 'S', 'Electromechanical', 'TACT', SYMBOLS.SW, [FOOTPRINTS.TACT]),
  device('POT', 'Potentiometer', 'R', 'Passive', '10k', SYMBOLS.POT, [FOOTPRINTS.POT]),
  device('XTAL', 'Crystal', 'Y', 'Passive', '16MHz', SYMBOLS.XTAL, [FOOTPRINTS.HC49]),
  device('BAT', 'Battery', 'B', 'Power', '3V', SYMBOLS.BAT, [FOOTPRINTS.CR2032]),
  header(2, terminal(2, 10.2)), header(3, terminal(3, 15.2)), header(4), header(6), header(8),
  ic(8, 'NE555'), ic(14, '74HC00'), ic(16, 'ULN2003'),
  // On an adjustable regulator the symbol's GND pin is the adjust leg.
  device('VREG', 'Voltage regulator (7805 / LM317)', 'U', 'Power', '7805', SYMBOLS.VREG,
    [to220(['IN', 'GND', 'OUT']), to220(['GND', 'OUT', 'IN'], 'ADJ-OUT-IN', 'TO-220-ADJ')]),
  device('TP', 'Test point', 'TP', 'Misc', '', SYMBOLS.TP, [FOOTPRINTS.TP]),
  device('HOLE', 'Mounting hole M3', 'H', 'Misc', 'M3', SYMBOLS.HOLE, [FOOTPRINTS.M3]),
  { ...device('VSRC', 'Voltage source (simulation)', 'V', 'Simulation', '5', SYMBOLS.VSRC), virtual: true },
  { ...device('ISRC', 'Current source (simulation)', 'I', 'Simulation', '1m', SYMBOLS.ISRC), virtual: true },
  supply('GND', SYMBOLS.GND), supply('VCC'), supply('+5V'), supply('+3V3'), supply('+12V'),
];
