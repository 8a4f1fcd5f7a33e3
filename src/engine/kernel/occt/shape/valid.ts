// The kernel's own check of a shape. What it lets pass, `check` finds.
import type { KernelShape } from '../../types';
import { oc, scoped } from '../runtime';

/** False where faces or outlines run through each other. */
export const isValid = (shape: KernelShape): boolean =>
  scoped(keep => keep(new (oc().BRepCheck_Analyzer)(shape.wrapped, true, false, false)).IsValid());
