import { expect, test } from 'vitest';
import { notes } from '../../../ui/messages';
import { A } from '../../state';
import { autosaveTick } from './recovery';

test('the user is told once when no recovery copy can be kept', async () => {
  A.dirty = true; // and there is no database here
  await autosaveTick();
  await autosaveTick();
  expect(notes).toEqual(['Kelderon could not keep a recovery copy of your work. Save it to be safe.']);
});
