import { expect, test } from 'vitest';
import { newMachine, newPart } from '../../machine';
import { newMotor, newPowerSheet } from '../../panel';
import { followRename, sheetsUsing } from '..';
import { ladder, projectOf, text } from '../ladders.test-kit';
import { newScreen, newWidget } from '../screens';

test('what asks for a renamed device goes along, except program texts', () => {
  const sheet = ladder({
    ...{ '0:0': 'pbno PB1', '0:7': 'mcoil M1', '1:0': 'no M1', '2:0': 'nc M1', '2:7': 'tcoil TR1' },
    ...{
      '3:0': 'no TR1.DN',
      '3:7': 'ctu CT1',
      '4:0': 'no M10',
      '4:7': 'res CT1',
      '5:0': 'no M1',
      '5:7': 'coil M10',
    },
  });
  const alarms = { ...newWidget('alarms', 0, 0), items: 'm1 = Pump M1\nM10=Fan' };
  const chart = { ...newWidget('trend', 0, 0), tags: 'TR1.ACC, M1' };
  const machine = { ...newMachine(), parts: [newPart('conveyor', { run: 'M1' })] };
  const project = projectOf(sheet, { ...newScreen(), widgets: [alarms, chart] }, machine, text('X := M1;'));
  project.sheets.push({ ...newPowerSheet(), motors: [newMotor(project, { starter: 'M1' })] });

  const rename = (key: string, after: string) => {
    const followed = followRename(project, sheet.cells[key], after);
    sheet.cells[key].tag = after;
    return followed;
  };
  expect(rename('0:7', 'KM1')).toEqual(['Sheet 1', 'Screen 1', 'Machine 1', 'Power 1']);
  expect([rename('2:7', 'FILL'), rename('3:7', 'PARTS')]).toEqual([['Sheet 1', 'Screen 1'], ['Sheet 1']]);
  expect(Object.values(sheet.cells).map(({ tag }) => tag)).toEqual(
    'PB1 KM1 KM1 KM1 FILL FILL.DN PARTS M10 PARTS KM1 M10'.split(' '),
  );
  expect([alarms.items, chart.tags]).toEqual(['KM1 = Pump M1\nM10=Fan', 'FILL.ACC, KM1']);
  expect(sheetsUsing(project, 'M1')).toEqual(['ST 1']);
});

test.each([
  ['another coil has the old name', '1:7', 'coil CR1', 'CR5'],
  ['contacts wait for the new name', '1:0', 'no CR5', 'CR5'],
])('contacts stay where %s', (_, key, other, after) => {
  const sheet = ladder({ '0:0': 'no CR1', '0:7': 'coil CR1', [key]: other });
  expect(followRename(projectOf(sheet), sheet.cells['0:7'], after)).toEqual([]);
  expect(sheet.cells['0:0'].tag).toBe('CR1');
});
