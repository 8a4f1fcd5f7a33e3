// Every folder here with a manifest is a workspace.
import { addManifest } from '../app/workspace/add';
import type { Manifest } from '../app/workspace/types';

const found = import.meta.glob<Manifest>('./*/manifest.ts', { eager: true, import: 'manifest' });
for (const manifest of Object.values(found)) addManifest(manifest);
