// A workspace is one folder of `src/workspaces`: a small manifest that loads at start, and an editor
// that loads when it is first needed, or once the window is idle.
import type { TemplateResult } from 'lit-html';
import type { FeatureRecord } from '../../engine/kernel/types';
import type { MenuItem } from '../../ui/menu';
import type { Row } from '../browser/row';
import type { DocumentPart } from '../document/design-file/part';
import type { UndoEditor } from '../document/undo';
import type { ScriptServices } from '../script-services';
import type { Panel } from '../shell/toolbar/panels';

/** Shortcuts by command id, such as "Shift+F". Of two commands with one key the first runs. */
export type Keys = Record<string, string>;

export interface Manifest {
  /** The name of its folder; `A.workspace` while it is shown, or `A.mode` for a mode. */
  id: string;
  /** Its place in the workspace switcher. Without this and `mode`, it only brings commands and a document. */
  switcher?: {
    label: string | (() => string);
    name: string;
    icon: string;
    /** The design has 0. */
    order: number;
    /** Ctrl+[ and Ctrl+] stop here. */
    ring?: boolean;
  };
  /** Its rows in the switcher's menu, where they are not the one plain entry. */
  menu?(): { order: number; item: MenuItem }[];
  /** It computes with the parts as the model has them: driven ones stand at rest while it is shown. */
  asBuilt?: true;
  /** It edits one type of feature inside the design workspace, and keeps the window until it is finished. */
  mode?: { name: string; feature: string; finishFirst: string };
  /** Types of feature whose dialogs come with the editor. */
  features?: string[];

  tabs?: Record<string, Panel[]>;
  /** Which of them are there now; all when absent. The open one is `A.tabs[id]`, else the first. */
  shownTabs?(): string[];
  keys?: Keys | ((tab: string) => Keys);
  /** Its shortcuts with Control go before those of the window. */
  controlKeys?: boolean;
  /** Name, or name and icon, of each command that the editor adds. Running one loads the editor. */
  commands?: Record<string, string | [name: string, icon: string]>;

  /** Its keys of the design file. They are read and written whether or not the editor was loaded. */
  document?: Record<string, DocumentPart>;
  /** The open design has work in it that can be seen nowhere else. */
  holdsWork?(): boolean;
  /** Loading it must show nothing: scripts load it too. */
  editor(): Promise<{ editor: Editor }>;
}

/** What an editor does for the window. It adds its commands and imports its style sheet as it loads. */
export interface Editor {
  /** Takes the place of switching to the workspace; calls `showWorkspace` if and when it wants. */
  open?(): void;
  enter?(): void;
  exit?(): void;
  /** Another design is in place, shown or not. */
  designChanged?(): void;
  /** Adds an empty document from its template to the design and shows it, as New › Drawing asks. */
  addEmpty?(): void;
  /** Opens a record of the manifest's `mode`. */
  edit?(record: FeatureRecord): void;

  /** Why a tab cannot be opened now. */
  refuseTab?(tab: string): string | undefined;
  onTab?(tab: string): void;
  /** Sees the keys before the window does, unless a dialog is open or one types; true for those it took. */
  onKey?(event: KeyboardEvent): boolean;
  onControlKey?(event: KeyboardEvent): boolean;
  /** Escape, when no dialog, menu or job wanted it; true when it ended something. */
  escape?(): boolean;
  /** A tool is in hand whose next step is a click. */
  toolWaits?(): boolean;
  /** Its sheet lies over the model now. */
  hidesModel?(): boolean;
  /** The Fit button of the navigation bar; true when it fitted a view of its own. */
  fit?(): boolean;
  /** The Delete key. */
  remove?(): void;
  /** The left button on the 3D view; null leaves it to the model. */
  pointer?(): ViewPointer | null;
  /** The entries of the model browser; null leaves the place to the design's tree. */
  tree?(): Row[] | TemplateResult | null;

  undo?: UndoEditor;
  /** Changes that saving the design would not keep. */
  unsaved?(): boolean;
  services?: Partial<ScriptServices>;
}

export interface ViewPointer {
  onDown(event: PointerEvent): void;
  onMove(event: PointerEvent): void;
  onUp(event: PointerEvent): void;
  onDouble?(event: MouseEvent): void;
  /** What a click there would take. */
  pick?(x: number, y: number): unknown;
}
