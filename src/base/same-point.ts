// How near two points lie to count as one, in millimetres: far more than rounding, far less than anyone makes.
// A file that needs a finer or coarser measure says why beside it.

export const SAME_IN_SOLIDS = 1e-3;
/** Curves are computed, not built by the kernel, and lie closer. */
export const SAME_IN_SKETCHES = 1e-4;
export const SAME_IN_DRAWINGS = 1e-6;
export const SAME_IN_TOOLPATHS = 1e-3;
