import { declareCommand } from '../commands/table';
import { addDocumentParts } from '../document/design-file/parts';
import { MANIFESTS } from './table';
import type { Manifest } from './types';

/** Makes a workspace known, at start and before any design is read. */
export function addManifest(manifest: Manifest): void {
  MANIFESTS.set(manifest.id, manifest);
  addDocumentParts(manifest.document ?? {});
  for (const [id, given] of Object.entries(manifest.commands ?? {})) {
    const [name, icon] = typeof given === 'string' ? [given, id] : given;
    declareCommand(id, { name, icon, workspace: manifest.id });
  }
}
