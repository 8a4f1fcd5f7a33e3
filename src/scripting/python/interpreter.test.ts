import { expect, test } from 'vitest';
import { loadPy, startInterpreter } from './interpreter';

test('an interpreter is loaded once, and again when that failed', async () => {
  const answers = [Promise.reject(new Error('no way')), Promise.resolve('python')];
  startInterpreter.fill(() => answers.shift() as any);
  const [one, two] = [loadPy(), loadPy()];
  await expect(one).rejects.toThrow('no way');
  await expect(two).rejects.toThrow('no way');
  expect(await loadPy()).toBe('python');
  expect(await loadPy()).toBe('python');
});
