import { afterEach, expect, test, vi } from 'vitest';
import * as messages from '../../ui/messages';
import { exportFile } from './write';

const toast = vi.spyOn(messages, 'toast');
afterEach(() => {
  toast.mockClear();
  globalThis.kelderonHost = undefined as any;
});

const PLACE = '/home/me/parts/Lid BOM.csv';
// biome-ignore format: a table
test.each([
  ['the place is told below the message', { said: 'BOM exported' }, PLACE, ['BOM exported', '', undefined, PLACE]],
  ['or in it', { said: (path: string) => `Saved ${path}` }, PLACE, [`Saved ${PLACE}`, '', undefined, '']],
  ['what is missing is a warning', { said: 'DWG saved', lost: '2 objects could not be written' }, PLACE, ['DWG saved, 2 objects could not be written', 'err', undefined, PLACE]],
  ['nothing after Cancel', { said: 'BOM exported' }, null, undefined],
  ['nor to a script', {}, PLACE, undefined],
])('%s', async (_, words, written, told) => {
  const saveFile = vi.fn(async () => written);
  globalThis.kelderonHost = { saveFile } as any;
  expect(await exportFile({ name: 'Lid v1.2 BOM.csv', data: 'a,b', ...words })).toBe(written);
  const filters = [{ name: 'CSV', extensions: ['csv'] }];
  expect(saveFile).toHaveBeenCalledWith({ defaultName: 'Lid v1.2 BOM.csv', data: 'a,b', filters, path: null });
  expect(toast.mock.calls[0]).toEqual(told);
});
