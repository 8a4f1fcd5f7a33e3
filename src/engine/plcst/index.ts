// Structured Text: parse a program or a formula once, then run its tree against a tag environment.
// parseST, parseExpr, runST and evalExpr never throw; a failure is a record with its message and line.
export { evalExpr, evalNode } from './evaluate';
export { FUNCS, STR_RETURNS } from './functions';
export { parseExpr, parseST, remembering } from './parser';
export { runST } from './run';
export { blankComments, isKeyword } from './tokens';
export * from './tree';
export { clip, isNumeric, numberOf, textForm } from './values';
export { nodesOf, renamed, tagsOf } from './walk';
