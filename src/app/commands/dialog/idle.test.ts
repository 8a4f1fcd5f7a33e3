import { expect, test } from 'vitest';
import { A } from '../../state';
import '../families';
import { CMDS } from '../table';
import { LiveCommand } from './command';
import { idleTroubles } from './idle.test-kit';

test('what has no effect leaves the rest of its dialog alone', () => {
  const troubles = [...CMDS].flatMap(([id, def]) => {
    if (!def.fields) return [];
    A.cmd = new LiveCommand(def, null);
    return idleTroubles(A.cmd).map(trouble => `${id}: ${trouble}`);
  });
  A.cmd = null;
  expect(troubles).toEqual([]);
});

test('an option without an effect of its own builds what it says', () => {
  const cmd = new LiveCommand(CMDS.get('pattern')!, null);
  cmd.values.body = [{ kind: 'body', body: 'b' }];
  const built = () => cmd.def.build!(cmd.values, cmd);
  const ofBodies = built();
  cmd.values.ptype = 'faces';
  expect(built()).toEqual(ofBodies);
});
