import { fromBase64 } from '../../base/base64';
import { job } from '../../base/job';
import { threeMFtoSTL } from './threemf';

/** From the package in base64 to the bytes of an STL file, in which its bodies are one. */
export const read3mf = job('read-3mf', (base64: string) => {
  const found = { bodies: 0 };
  const stl = threeMFtoSTL(fromBase64(base64), found);
  return { stl, ...found };
});
