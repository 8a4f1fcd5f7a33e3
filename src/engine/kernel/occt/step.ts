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
