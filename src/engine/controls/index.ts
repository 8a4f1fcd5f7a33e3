// Control logic: the project and its sheets, tags and the simulator state, the ladder instructions, the scan
// that runs all four languages, and what is derived from the sheets. Time is in milliseconds.
export * from './analysis';
export { checkProject } from './check';
export * from './data/apply';
export { callWarnings } from './data/calls';
export { BASE_TYPES, CT_DATA_START, type DataDeclarations, parseData } from './data/declarations';
export { callFB, envOf, fbEnv, ST_BLOCKS } from './data/environment';
export * from './data/function-blocks';
export {
  type FaultSpot,
  faultSpots,
  type LadderNet,
  type MeterVoltages,
  voltages,
  type WireLabel,
} from './ladder/circuit';
export * from './ladder/editing';
export * from './ladder/execute';
export * from './ladder/instructions';
export * from './ladder/operands';
export * from './ladder/wiring';
export { addressIssues, withoutInput, withoutInputText } from './lists/address-check';
export * from './lists/addresses';
export * from './lists/devices';
export { looseMembers } from './lists/lost-names';
export { deviceProblem } from './lists/name-check';
export { isOfOtherKind, type Part, type Parts, partsOf } from './lists/points';
export { type Program, programOf, wiredLines } from './lists/program';
export { isRecordMember, namesOf, REFERENCES, referencesIn } from './lists/names';
export * from './lists/screens';
export {
  declaredBits,
  isBitKind,
  type TagInfo,
  type TagKind,
  tagList,
  textOf,
  textPrograms,
  unreadTexts,
} from './lists/tag-list';
export { referencesOn, sheetsUsing } from './lists/uses';
export { writtenElsewhere } from './lists/written';
export * from './blank';
export * from './project';
export * from './scan';
export * from './tags/access';
export { ANY_NAMES, asWord, isFormOf, nameProblem, TagNames, typedName } from './tags/names';
export * from './tags/refs';
export * from './tags/state';
export type * from './types';
export type { Key, Pointer, SheetHost } from './sheet-host';
