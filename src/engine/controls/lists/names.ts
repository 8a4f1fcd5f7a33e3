// The names that a project gives its tags, gathered from the sheets on which any name can be written.
import { fbdTags } from '../../fbd/check';
import { isNumeric } from '../../plcst';
import { stepName } from '../../sfc/chart';
import { dataOf } from '../data/apply';
import { hasRecord, isField, isOutput } from '../ladder/instructions';
import { devicesOf, sheetsOf } from '../project';
import { ANY_NAMES, TagNames } from '../tags/names';
import { BITS, BOOL_MEMBERS, isBitNumber, isSystem } from '../tags/refs';
import type { PlcSimState } from '../tags/state';
import type { ControlProject, LadderDevice } from '../types';
import { machineTags, screenTags } from './screens';

const OPERANDS = ['a', 'b', 'low', 'high', 'dest', 'pv', 'sp'] as const;
export const REFERENCES = ['tag', 'reset', ...OPERANDS] as const;
const RECORD_MEMBERS = new Set([...BOOL_MEMBERS, 'acc', 'pre', 'pos']);
export const isRecordMember = (member: string): boolean => RECORD_MEMBERS.has(member.toLowerCase());

/** The texts of a device that name tags. */
export const referencesIn = (e: LadderDevice): string[] =>
  REFERENCES.map(key => e[key]).filter(
    (text): text is string =>
      typeof text === 'string' && !!text.trim() && (!isNumeric(text) || text === e.tag),
  );

export function namesOf(project: ControlProject): TagNames {
  const devices = devicesOf(project).map(({ e }) => e);
  const declared = new Set([
    ...dataOf(project).vars.keys(),
    ...sheetsOf(project, 'sfc').flatMap(chart => chart.steps.map(stepName)),
  ]);
  const own = devices.filter(({ type }) => isField(type) || isOutput({ type }));
  const tags = new Set(own.map(({ tag }) => tag));
  /** A coil can write N7.3, a bit of the number N7, or PUMP1.RUN. Else a device with a point in its name is called so. */
  const isWhole = ({ type, tag }: LadderDevice) => {
    const ref = ANY_NAMES.refOf(tag);
    if (!ref) return isNumeric(tag) && !!tag.trim();
    if (ref.m === null || ref.idx !== null || isSystem(ref.b)) return false;
    if (!isBitNumber(ref.m)) return !(isRecordMember(ref.m) || declared.has(ref.b));
    if (isField(type) || hasRecord(type)) return true;
    return !declared.has(ref.b) && (Number(ref.m) >= BITS || tags.has(ref.b));
  };
  const whole = own.filter(isWhole);
  const bases = (texts: string[]) => texts.flatMap(text => ANY_NAMES.refOf(text)?.b ?? []);
  return new TagNames({
    own: [...declared, ...(project.apart ?? []), ...bases(devices.flatMap(referencesIn))],
    whole: whole.map(({ tag }) => tag.trim()),
    others: bases(
      [
        ...sheetsOf(project, 'fbd').flatMap(fbdTags),
        ...sheetsOf(project, 'hmi').flatMap(screenTags),
        ...sheetsOf(project, 'machine').flatMap(machineTags),
      ].map(({ name }) => name),
    ),
  });
}

/** Before anything of a run reads or writes a tag. */
export function learnNames(project: ControlProject, st: PlcSimState): void {
  if (st.names === ANY_NAMES) st.names = namesOf(project);
}
