// Union, difference and intersection, each with any number of tools at once: one boolean with
// fifty tools takes a fraction of the time of fifty booleans. The inputs stay as they are.
import type { BRepAlgoAPI_BooleanOperation } from 'replicad-opencascadejs';
import type { KernelShape } from '../types';
import { oc } from './kernel';
import { scoped } from './scope';
import { wrap } from './topology';

export interface BooleanOptions {
  /** Join faces of one surface, and edges of one curve, that now lie side by side. */
  merge?: boolean;
}

export const fuse = (
  shapes: readonly KernelShape[],
  options: BooleanOptions = { merge: true },
): KernelShape =>
  shapes.length === 1
    ? shapes[0]
    : boolean(() => new (oc().BRepAlgoAPI_Fuse)(), shapes.slice(0, 1), shapes.slice(1), options);

export const cut = (
  shape: KernelShape,
  tools: readonly KernelShape[],
  options: BooleanOptions = {},
): KernelShape => boolean(() => new (oc().BRepAlgoAPI_Cut)(), [shape], tools, options);

/** What `shape` has in common with the tools taken together. */
export const common = (
  shape: KernelShape,
  tools: readonly KernelShape[],
  options: BooleanOptions = {},
): KernelShape => boolean(() => new (oc().BRepAlgoAPI_Common)(), [shape], tools, options);

const boolean = (
  make: () => BRepAlgoAPI_BooleanOperation,
  shapes: readonly KernelShape[],
  tools: readonly KernelShape[],
  { merge }: BooleanOptions,
): KernelShape =>
  scoped(keep => {
    const k = oc();
    const list = (of: readonly KernelShape[]) => {
      const l = keep(new k.NCollection_List_TopoDS_Shape());
      for (const shape of of) l.Append(shape.wrapped);
      return l;
    };
    const builder = keep(make());
    builder.SetArguments(list(shapes));
    builder.SetTools(list(tools));
    builder.SetToFillHistory(!!merge);
    builder.Build(keep(new k.Message_ProgressRange()));
    if (builder.HasErrors()) throw new Error('Exception: the boolean operation failed');
    if (merge) builder.SimplifyResult(true, true, 1e-3);
    return wrap(builder.Shape());
  });
