// What the design asks of workspaces that are loaded on first use. Each answers in its editor's `services`.
import type { LibraryFile } from '../../../contract/parts';
import type { LeftOut } from '../../engine/importers';
import type { SketchEntity } from '../../engine/sketchcore/types';
import { type ScriptServices, scriptServices } from '../script-services';
import { loadEditor } from './editors';

export interface WireListRow {
  wire: string;
  from: string;
  to: string;
}

declare module '../script-services' {
  interface ScriptServices {
    /** Drafting: the curves of a DWG or DXF file, in millimetres. Null when it was stopped. */
    cadToSketch(base64: string, isDwg: boolean, leftOut: LeftOut): Promise<SketchEntity[] | null>;
    /** Drafting: opens a DWG or DXF file as the drafting document. */
    draftOpenData(path: string, base64: string): unknown;
    /** Electronics: takes KiCad files into the user's parts. */
    elecImportFiles(files: LibraryFile[], from: string): unknown;
    /** Controls: the wires of the design's project. */
    wireList(): WireListRow[];
  }
}

export async function serviceOf<K extends keyof ScriptServices>(workspace: string, name: K) {
  if (!scriptServices[name]) await loadEditor(workspace);
  return scriptServices[name]!;
}
