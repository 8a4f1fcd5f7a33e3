/*
 * Checks how the texts typed for a step become its name and transitions.
 */
import { expect, test } from 'vitest';
import { newSfcSheet } from './chart';
import { readStep } from './editor';

test('the name and the transitions of a step are read as they are typed in its window', () => {
  const sheet = newSfcSheet();
  // The second condition holds an arrow inside quotes, so the split must fall on the later one.
  const lines = "START -> run\n\n TEXT = '->' -> done \nSTOP";
  const { steps, problem } = readStep(sheet, sheet.steps[0].id, 'step-1 ', '', lines);
  expect(problem).toBeUndefined();
  expect(steps[0]).toMatchObject({
    name: 'STEP_1',
    trans: [
      { cond: 'START', to: 'RUN' },
      { cond: "TEXT = '->'", to: 'DONE' },
      { cond: 'STOP', to: '' },
    ],
  });
});
