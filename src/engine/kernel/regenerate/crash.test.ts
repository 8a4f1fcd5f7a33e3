// In a file of its own: after a crash nothing more can be built.
import { expect, test } from 'vitest';
import { regenerate } from '.';
import { feature } from '../features/registry';
import { attempt } from '../occt';
import type { FeatureRecord } from '../types';

test('after a crash the kernel is asked nothing more, and the user is told', () => {
  const asked: string[] = [];
  const crash = () => {
    throw new WebAssembly.RuntimeError('memory access out of bounds');
  };
  feature('test crash', f => {
    asked.push(f.id);
    attempt(crash);
    asked.push('went on');
  });
  const records: FeatureRecord[] = ['a', 'b'].map(id => ({ id, type: 'test crash' }));
  const { errors } = regenerate(records);
  expect(asked).toEqual(['a']);
  expect(errors).toEqual({
    a: expect.stringContaining('could not be built'),
    b: expect.stringContaining('save your design'),
  });
});
