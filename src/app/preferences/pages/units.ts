// The pages about units, and how numbers are shown.
import { LENGTH_UNITS } from '../../document/units';
import { DISABLED, type PrefPage, sel, WIDE } from '../rows';

/**
 * Samples of a number with zero to six decimals. The position equals the count of decimals, so
 * '0.123' stands at index 3; an entry put in between would break that relation.
 */
export const PREC = ['0', '0.1', '0.12', '0.123', '0.1234', '0.12345', '0.123456'];
/**
 * Samples with one to five decimals before the exponent, so the position is one less than the
 * count: '1.123E+04' at index 2 shows three. Both pages that use the list start there.
 */
const SCI = ['1.1E+04', '1.12E+04', '1.123E+04', '1.1234E+04', '1.12345E+04'];
/**
 * Limits kept as text, so they need converting before a comparison with a number. General display
 * starts at '99999.9999', study results at '999999.9999'.
 */
const LARGE = ['9999.9999', '99999.9999', '999999.9999'];
/**
 * The lower limits, also text. The defaults differ again: '0.0001' for general display, '0.001'
 * for study results.
 */
const SMALL = ['0.01', '0.001', '0.0001'];
/**
 * Each entry becomes a disabled row with a single choice. The name serves as label and as the end
 * of the key, spaces included: 'Flow Rate' gives 'du.sim.Flow Rate' with the value 'CMH'.
 * Rewording a name therefore changes a stored key. The rows appear in the order written here.
 */
const STUDY_UNITS = {
  Length: 'mm',
  Mass: 'kg',
  Time: 's',
  Force: 'N',
  Pressure: 'MPa',
  Temperature: 'K',
  Energy: 'J',
  Power: 'W',
  Acceleration: 'm / s^2',
  'Flow Rate': 'CMH',
  Angle: 'deg',
  Velocity: 'm / s',
  Viscosity: 'N s / m^2',
};

/**
 * Precision rows are written out as 'sel' tuples because their defaults lie inside the lists,
 * where `sel` would take the first choice. The units for a new design come from the first element
 * of each entry in `LENGTH_UNITS`, so the first entry of that table is also the default of
 * 'du.design'. The start of a window writes to that same key when a default unit is set elsewhere,
 * so renaming it means changing both places. The 'defunits' page holds only a line of text and
 * adds no key.
 */
export const UNIT_PAGES: Record<string, PrefPage> = {
  unitdisplay: {
    head: 'Preferences that control how units and values are displayed',
    rows: [
      ['sel', 'ud.precision', 'General precision', PREC, '0.123'],
      ['sel', 'ud.angular', 'Angular precision', PREC, '0.1'],
      ['sel', 'ud.sci', 'Scientific notation precision', SCI, '1.123E+04'],
      sel('ud.footInch', 'Feet and inches', ['Decimal (e.g. 1.5 in)', 'Fractions (e.g. 1 1/2 in)'], WIDE),
      sel('ud.degree', 'Degrees', ['Decimal (e.g. 39.25 deg)', "Minutes (e.g. 39° 15')"], WIDE),
      sel('ud.decimalPoint', 'Decimal sign', ['123.45', '123,45']),
      ['chk', 'ud.abbrev', 'Short names of units', true],
      ['chk', 'ud.symbols', 'Signs for feet, inches and degrees', false],
      ['chk', 'ud.useSci', 'Scientific notation for large and small numbers', true],
      ['sel', 'ud.sciAbove', 'Large is more than', LARGE, '99999.9999'],
      ['sel', 'ud.sciBelow', 'Small is less than', SMALL, '0.0001'],
      ['chk', 'ud.hideZeros', 'Leave out zeros at the end', true],
      ['sel', 'ud.minPrec', 'But show at least', ['4', '4.0', '4.00', '4.000'], '4.00'],
      sel(
        'ud.materialUnits',
        'Units of material properties',
        ['Metric Standard (MPa, kg, J)', 'US (psi, lb, Btu)'],
        WIDE,
      ),
    ],
  },
  unitdisplay_sim: {
    head: 'Display of output values in the Simulation and Generative Design workspaces',
    rows: [
      ['chk', 'uds.set', 'Results have settings of their own', true],
      ['sel', 'uds.sci', 'Scientific notation precision', SCI, '1.123E+04'],
      ['sel', 'uds.above', 'Scientific notation above', LARGE, '999999.9999'],
      ['sel', 'uds.below', 'Scientific notation below', SMALL, '0.001'],
      ['chk', 'uds.hideZeros', 'Leave out zeros at the end', true],
    ],
  },
  defunits: {
    head: 'Preferences that sets default units',
    rows: [['center', 'Select a sub page under the Default Units control']],
  },
  du_manufacture: {
    head: 'Preferences that set default units for new Manufacture documents',
    rows: [sel('du.mfg', 'Default units for manufacturing', ['mm', 'in'])],
  },
  du_design: {
    head: 'Preferences that sets default units used in new documents',
    rows: [
      sel(
        'du.design',
        'Default units for new design',
        LENGTH_UNITS.map(([unit]) => unit),
      ),
      sel('du.length', 'Length', ['mm'], DISABLED),
      sel('du.mass', 'Mass', ['g'], DISABLED),
    ],
  },
  du_sim: {
    head: 'Default units for simulation and generative design studies',
    rows: [
      sel('du.sim', 'Units of new studies', ['Metric (SI)', 'US (inch)']),
      ...Object.entries(STUDY_UNITS).map(([quantity, unit]) =>
        sel(`du.sim.${quantity}`, quantity, [unit], DISABLED),
      ),
    ],
  },
};
