import { fromBase64 } from '../../base/base64';
import { job } from '../../base/job';
import { threeMFtoSTL } from './threemf';

/** From the package in base64 to the bytes of an STL file. */
export const read3mf = job('read-3mf', (base64: string) => threeMFtoSTL(fromBase64(base64)));
