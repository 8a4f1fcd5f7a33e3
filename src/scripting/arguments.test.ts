import { expect, test } from 'vitest';
import { kindOf } from './arguments';
import './operations';
import { SKETCH_METHODS } from './operations/sketch';
import { OPERATIONS } from './table';

test('every parameter of every operation says what it takes', () => {
  const methods = SKETCH_METHODS.map(method => ({ ...method, js: `s.${method.js}` }));
  const silent = [...OPERATIONS, ...methods].flatMap(({ js, signature: { args, options } }) =>
    [...args, ...options].filter(({ key }) => !kindOf(js, key)?.says).map(({ key }) => `${js}.${key}`),
  );
  expect(silent).toEqual([]);
});
