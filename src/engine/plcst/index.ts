// Structured Text: parse a program or a formula once, then run its tree against a tag environment.
// parseST, parseExpr, runST and evalExpr never throw; a failure is a record with its message and line.
export { assign, evalExpr, evalNode, refText } from './evaluate';
export { FUNCS, STR_RETURNS, STRFUNCS } from './functions';
export { Parser, parseExpr, parseST, remembering } from './parser';
export { MAX_STEPS, runBlock, runST } from './run';
export { blankComments, KEYWORDS, tokenize } from './tokens';
export * from './tree';
export { clip, isNumeric, numberOf, textForm, truth } from './values';
export { nodesOf, type StTagUse, tagsOf } from './walk';
