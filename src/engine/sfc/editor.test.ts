import { expect, test } from 'vitest';
import { newSfcSheet } from './chart';
import { readStep } from './editor';

test('a step with signs that programs cannot write keeps a readable name, and is found by what was typed', () => {
  const sheet = newSfcSheet();
  const [idle, run] = sheet.steps;
  const renamed = readStep(sheet, run.id, 'rühren-2', '', 'TRUE -> IDLE');
  expect(renamed.steps[1].name).toBe('RUHREN_2');
  const { steps, problem } = readStep(
    { ...sheet, steps: renamed.steps },
    idle.id,
    'IDLE',
    '',
    'START -> rühren-2',
  );
  expect([problem, steps[0].trans]).toEqual([undefined, [{ cond: 'START', to: 'RUHREN_2' }]]);
});
