// The user's preferences: one record for all windows, laid over the defaults of the page table.
import { readJson, writeStore } from '../shell/store';
import { A, addState } from '../state';
import { PREF_PAGES } from './pages';
import { defaultsOf, type PreferenceRecord, type PrefValue } from './rows';

declare module '../state' {
  interface AppState {
    /** What the preferences window has been told and has not applied yet. */
    prefDraft: PreferenceRecord | null;
    prefDirty: boolean;
    /** Pages whose branch is open. */
    prefOpen: Set<string>;
  }
}
addState({ prefDraft: null, prefDirty: false, prefOpen: new Set() });

const PREF_DEF: PreferenceRecord = Object.fromEntries(
  Object.values(PREF_PAGES).flatMap(page => page.rows.flatMap(defaultsOf)),
);

export const prefDefaults = (): PreferenceRecord => ({ ...PREF_DEF });

export function prefs(): PreferenceRecord {
  const stored = readJson('prefs2');
  return { ...PREF_DEF, ...(typeof stored === 'object' && !Array.isArray(stored) ? stored : null) };
}

export const savePrefs = (record: PreferenceRecord): void => writeStore('prefs2', JSON.stringify(record));

/** For a choice made outside the preferences window, whose waiting edits must not take it back. */
export function setPref(key: string, value: PrefValue): void {
  savePrefs({ ...prefs(), [key]: value });
  if (A.prefDraft) A.prefDraft[key] = value;
}
