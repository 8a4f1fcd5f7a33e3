import { expect, test } from 'vitest';
import { notes, toast } from '../../ui/messages';
import { orSay } from './say';

const full = async (tell = false) => {
  await null;
  if (tell) toast('The drive is full');
  throw new Error('The drive is full');
};

test('a failure is said each time that it happens, and once where the work has said it', async () => {
  await orSay(full());
  await orSay(full());
  expect(notes.splice(0)).toHaveLength(2);
  await orSay(full(true));
  expect(notes).toHaveLength(1);
});
