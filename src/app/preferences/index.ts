// Preferences at the start of a window, and the ways to change them. Their window loads on first use.
import { massFor } from '../document/design-file/parts';
import { setDefaultUnit } from '../document/units';
import { provide } from '../shell/actions';
import { A } from '../state';
import { applyPrefs } from './apply';
import { prefs, setPref } from './store';

/** Once the viewer is there. The empty design of a new window takes the default unit. */
export function loadPrefsAtBoot(): void {
  applyPrefs(prefs());
  A.units = A.defaultUnits!;
  A.massUnit = massFor(A.units);
  setDefaultUnit.fill(unit => {
    setPref('du.design', unit);
    applyPrefs(prefs());
  });
  provide({ preferences: () => void import('./window/window').then(({ showPrefs }) => showPrefs()) });
}
