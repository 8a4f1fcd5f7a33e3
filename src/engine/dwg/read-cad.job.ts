// Reads a DWG or DXF file beside the page. The library is large, so only the worker loads it.
import { job } from '../../base/job';
import type { CadFormat } from './types';

export const readCad = job(
  'read-cad',
  async ({ bytes, format }: { bytes: Uint8Array; format: CadFormat }) => {
    const { readDwg, readDxf } = await import('./read');
    return format === 'dwg' ? readDwg(bytes) : readDxf(bytes);
  },
);
