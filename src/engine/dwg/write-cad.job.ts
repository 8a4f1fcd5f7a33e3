// Writes a DWG or DXF file beside the page, from a drafting document or from DXF text.
import { job } from '../../base/job';
import type { Draft } from '../draft/types';
import type { CadFormat, WriteOptions } from './types';

interface Input extends WriteOptions {
  from: Draft | string;
  format: CadFormat;
}

export const writeCad = job('write-cad', async ({ from, format, ...options }: Input) => {
  const { writeDwg, writeDxf } = await import('./write');
  const D = typeof from === 'string' ? (await import('./read')).readDxf(from).draft : from;
  return format === 'dwg' ? writeDwg(D, options) : writeDxf(D, options);
});
