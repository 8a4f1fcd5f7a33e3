// Sequential function charts: steps and transitions, one scan, and the checks.
export * from './chart';
export * from './scan';
