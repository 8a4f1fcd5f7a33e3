// The script of the blank test page: every module of `src/` by its path. Built once a run.
const MODULES: Record<string, () => Promise<unknown>> = {
  ...import.meta.glob(['/src/**/*.{ts,css}', '!**/*.{test,test-kit,d}.ts', '!**/{node,worker}.ts']),
  'lit-html': () => import('lit-html'),
  three: () => import('three'),
};

Object.assign(globalThis, {
  load(path: string) {
    if (!MODULES[path]) throw new Error(`There is no module ${path}`);
    return MODULES[path]();
  },
});
