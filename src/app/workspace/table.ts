// The workspaces that the program has, and which of them is on show. The design itself has no manifest.
import { workElsewhere } from '../document/hooks';
import { A } from '../state';
import type { Editor, Manifest } from './types';

declare module '../state' {
  interface AppState {
    /** Unset at start, which counts as "design". */
    workspace: string | undefined;
  }
}

export const MANIFESTS = new Map<string, Manifest>();
/** Those that have been loaded. */
export const EDITORS = new Map<string, Editor>();

/** Another workspace, or another of its tabs, is about to be shown. */
export const tabChanged: (() => void)[] = [];

/** Another workspace is on show; its editor has yet to enter. */
export const workspaceShown: (() => void)[] = [];

export const currentWorkspace = (): string => A.workspace ?? 'design';

/** The open mode, else the workspace on show. */
export const manifestNow = (): Manifest | undefined =>
  MANIFESTS.get(A.mode) ?? MANIFESTS.get(currentWorkspace());
export const editorNow = (): Editor | undefined => EDITORS.get(manifestNow()?.id ?? '');

export const manifestEditing = (type: string): Manifest | undefined =>
  [...MANIFESTS.values()].find(({ mode, features }) => mode?.feature === type || features?.includes(type));

export const shownTabs = (manifest: Manifest): string[] =>
  manifest.shownTabs?.() ?? Object.keys(manifest.tabs ?? {});

export function activeTab(manifest: Manifest): string {
  const names = shownTabs(manifest);
  return names.find(name => name === A.tabs[manifest.id]) ?? names[0];
}

export function switcherLabel(): string {
  const label = MANIFESTS.get(currentWorkspace())?.switcher?.label ?? 'DESIGN';
  return typeof label === 'string' ? label : label();
}

/** The workspaces that the keys step through. */
export function workspaceRing(): string[] {
  const others = [...MANIFESTS.values()].filter(({ switcher, editor }) => switcher?.ring && editor);
  return ['design', ...others.sort((a, b) => a.switcher!.order - b.switcher!.order).map(({ id }) => id)];
}

workElsewhere.fill(() => {
  const places = [...MANIFESTS.values()].filter(({ switcher, holdsWork }) => switcher && holdsWork?.());
  // Whoever is there already sees it.
  return places.some(({ id }) => id === A.workspace) ? [] : places.map(({ switcher }) => switcher!.name);
});
