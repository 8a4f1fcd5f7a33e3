import { fromBase64 } from '../../base/base64';
import { job } from '../../base/job';
import { parseMeshFile } from './mesh';

export interface ImportedFile {
  /** Base64. */
  data: string;
  format: string;
}

export const readMeshFile = job('read-mesh', ({ data, format }: ImportedFile) =>
  parseMeshFile(fromBase64(data), format),
);
