import { expect, test } from 'vitest';
import { takeIn } from './brought-tools';
import { newOp, newSetup } from './records';
import { defaultTools, newDrill } from './sample-tools';

test('a drill made for one design reaches a computer whose library means another tool by its number', () => {
  const library = defaultTools();
  const first = library.at(-1)!.n + 1;
  const [brought, other] = [newDrill(7.1, first), newDrill(9.3, first)];
  const setup = { ...newSetup(1), ops: [brought, library[0]].map(({ id }) => newOp('drill', 1, id)) };
  const [added, ...rest] = takeIn([brought, library[0]], [...library, other], [setup]);
  expect([added, rest]).toEqual([{ ...brought, id: `tool${first + 1}`, n: first + 1 }, []]);
  expect(setup.ops.map(({ tool }) => tool)).toEqual([added.id, library[0].id]);

  // The next design with such a drill finds it there.
  setup.ops[0].tool = brought.id;
  expect([takeIn([brought], [...library, other, added], [setup]), setup.ops[0].tool]).toEqual([[], added.id]);
});
