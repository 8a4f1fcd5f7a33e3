import { LAST, testMenus, testToolbars } from './walk';

const UNFOLD = `kelderon.flatPattern(); __T.rebuild();
  [...document.querySelectorAll('#tree .pill')].find(row => row.innerText.includes('Flat Pattern')).dispatchEvent(new MouseEvent('dblclick'))`;

testToolbars([
  ['the design', 'design'],
  ['a sketch', 'design', `__T.run('sketch'); __A.sketcher.choosePlane('XY')`, LAST],
  ['a flat pattern', 'design', UNFOLD],
  ['configuring', 'design', `__T.run('config')`, LAST],
]);
testMenus();
