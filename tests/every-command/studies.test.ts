import { LAST, testToolbars } from './walk';

testToolbars([
  ['simulation', 'simulation'],
  ['the results of a study', 'simulation', 'await kelderon.simSolve()', LAST],
  ['a generative study', 'simulation', `kelderon.simStudy({ type: 'generative' })`],
]);
