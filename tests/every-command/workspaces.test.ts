import { DOCUMENTS } from '../whole-design';
import { type Place, testToolbars } from './walk';

const FORM = `__T.run('form'); while (!__A.cmd) await new Promise(requestAnimationFrame); __T.close(true)`;

testToolbars([
  ['a form', 'design', FORM],
  ...Object.keys(DOCUMENTS).flatMap((name): Place[] => (name === 'simulation' ? [] : [[name, name]])),
]);
