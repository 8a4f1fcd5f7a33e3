// The design's sheet metal rules, and its flat pattern.
import type { Vec3 } from '../../base/vec';
import { DEFAULT_RULE, ruleNamed, type RuleTable, ruleTable } from '../../engine/sheetmetal/rules';
import { A, addState } from '../state';

export interface FlatPatternEntry {
  name: string;
  /** The stationary face, as it was picked. Its body is the sheet that is written and told to scripts. */
  face?: { p: Vec3; n?: Vec3; body?: string | null } | null;
}

declare module '../state' {
  interface AppState {
    /** The design's own rules, and built-in ones that it has changed. */
    smRules: RuleTable;
    smActive: string | null;
    /** Only the first is ever used. */
    flatPatterns: FlatPatternEntry[];
    /** The one that is shown in place of the folded model. */
    flatPattern: FlatPatternEntry | null;
  }
}

addState({ smRules: {}, smActive: null, flatPatterns: [], flatPattern: null });

export const smRules = (): RuleTable => ruleTable(A.smRules);
export const smRule = () => ruleNamed(A.smRules, A.smActive);
export const activeRuleName = (): string =>
  A.smActive && Object.hasOwn(smRules(), A.smActive) ? A.smActive : DEFAULT_RULE;
