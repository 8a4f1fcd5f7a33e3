// The design's sheet metal rules, and its flat pattern.
import type { Vec3 } from '../../base/vec';
import { DEFAULT_RULE, ruleNamed, type RuleTable, ruleTable } from '../../engine/sheetmetal/rules';
import type { Ruled } from '../../engine/sheetmetal/records';
import type { Command } from '../commands/types';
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
/** The rule that a record is built by. */
export const ruleFor = ({ rule }: Ruled) => ruleNamed(A.smRules, rule, A.smActive);

/** That of the record which is edited; a new one takes the active rule. */
export const ruleIn = (record: Ruled | null): Ruled => ({ rule: record ? record.rule : A.smActive });

/** What a dialog stores of its sizes: those of the rule are left out, so that they follow it. */
export function ownSizes<K extends 'thickness' | 'radius' | 'gap'>(
  values: Ruled & Record<K, number>,
  { exprs }: Pick<Command, 'exprs'>,
  ...keys: K[]
): Partial<Record<K, number>> {
  const rule = ruleFor(values);
  const own = (key: K) => (values[key] === rule[key] && !exprs[key] ? undefined : values[key]);
  return Object.fromEntries(keys.map(key => [key, own(key)])) as Partial<Record<K, number>>;
}

export const ruleName = ({ rule }: Ruled): string =>
  [rule, A.smActive].find(name => name && Object.hasOwn(smRules(), name)) ?? DEFAULT_RULE;
export const activeRuleName = (): string => ruleName({});
