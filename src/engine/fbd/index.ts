// Function block diagrams: the block table, one evaluation, and the checks.
export * from './blocks';
export * from './check';
export * from './scan';
