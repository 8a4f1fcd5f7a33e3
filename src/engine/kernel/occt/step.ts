// STEP files. The kernel reads and writes only in a file system of its own, in memory.
import type { KernelShape } from '../types';
import { oc } from './kernel';
import { scoped } from './scope';
import { wrap } from './topology';

/** Everything in a STEP file as one shape. */
export const readStep = (bytes: Uint8Array): KernelShape =>
  scoped(keep => {
    const k = oc();
    const file = 'import.step';
    k.FS.writeFile(file, bytes);
    try {
      const reader = keep(new k.STEPControl_Reader());
      if (reader.ReadFile(file) !== k.IFSelect_ReturnStatus.IFSelect_RetDone)
        throw new Error('The file could not be read as STEP');
      reader.TransferRoots(keep(new k.Message_ProgressRange()));
      const shape = reader.OneShape();
      if (shape.IsNull()) throw new Error('There is no shape in the STEP file');
      return wrap(shape);
    } finally {
      k.FS.unlink(file);
    }
  });

/** Several shapes go into the file as one compound. */
export const writeStep = (shapes: readonly KernelShape[]): Uint8Array =>
  scoped(keep => {
    const k = oc();
    const file = 'export.step';
    const all = keep(new k.TopoDS_Compound());
    const builder = keep(new k.TopoDS_Builder());
    builder.MakeCompound(all);
    for (const shape of shapes) builder.Add(all, shape.wrapped);
    const writer = keep(new k.STEPControl_Writer());
    const done = k.IFSelect_ReturnStatus.IFSelect_RetDone;
    const asIs = k.STEPControl_StepModelType.STEPControl_AsIs;
    const progress = keep(new k.Message_ProgressRange());
    const whole = shapes.length === 1 ? shapes[0].wrapped : all;
    if (writer.Transfer(whole, asIs, true, progress) !== done || writer.Write(file) !== done)
      throw new Error('The shapes could not be written as STEP');
    const bytes = k.FS.readFile(file);
    k.FS.unlink(file);
    return bytes;
  });

/** The kernel's own text of a shape. */
export const serialize = (shape: KernelShape): string => shape.serialize();
