// The table of sheet kinds. Drawing, pointer, keys, tree, properties and print all go through it.
import type { ControlSheet, SheetKind } from '../../../engine/controls';
import type { PrintedPage } from '../../../engine/controls/drawing';
import type { MenuItem } from '../../../ui/menu';

export type SheetOf<K extends SheetKind> = Extract<ControlSheet, { kind?: K }>;

/** A kind's own rows of the drawing properties. */
export interface SheetSettings {
  rows: unknown;
  /** Why OK cannot be taken. */
  refuse?(): string | undefined;
  /** Reads the rows into the sheet; the undo step is taken already. */
  apply(): void;
}

export interface SheetKindDef<S = ControlSheet> {
  /** In the tree: its icon, and the faint words behind its name. */
  icon: string;
  note(sheet: S): string;

  size(sheet: S): [width: number, height: number];
  /** Of a list of pieces, only those whose text changed are replaced on the screen. */
  svg(sheet: S, print: boolean): string | string[];
  /** Where the page on paper has another size than the sheet. */
  printed?(sheet: S): PrintedPage;
  /** Drawn over the sheet, never printed. */
  overlay?(sheet: S): string;
  /** A fit shows its whole height, not only its width. */
  fitsWhole?: boolean;
  hint: string;
  liveHint?: string;

  /** The left button, unless it pans. */
  press?(event: PointerEvent, sheet: S): void;
  move?(event: PointerEvent, sheet: S): void;
  release?(event: PointerEvent, sheet: S): void;
  double?(event: MouseEvent, sheet: S): void;
  /** True where a press with Shift is the sheet's and does not pan. */
  takesShift?(event: PointerEvent, sheet: S): boolean;
  /** Its entries of the context menu. */
  menu?(event: MouseEvent, sheet: S): MenuItem[];
  /** True when the key was used. Else Escape stops a run, and F fits. */
  key?(event: KeyboardEvent, sheet: S): boolean;
  /** No other key than its own counts. */
  onlyOwnKeys?: boolean;
  /** Puts its own placing tool away. */
  disarm?(): void;
  /** Forgets what is selected or dragged: another sheet, a run, an undo. */
  deselect?(): void;

  /** What it shows of a run besides the tags; a change redraws it. */
  signature?(sheet: S): unknown;
  /** It changes as simulated time passes, and is redrawn every 100 ms of it. */
  moves?(sheet: S): boolean;
  /** A tick of the run that did not redraw. */
  tick?(sheet: S): void;

  settings?(sheet: S): SheetSettings;
}

export const KINDS = new Map<string, SheetKindDef>();

export function addSheetKind<K extends SheetKind>(kind: K, def: SheetKindDef<SheetOf<K>>): void {
  KINDS.set(kind, def as unknown as SheetKindDef);
}

/** A file of a later version may hold kinds that this one does not know; they are kept. */
const UNKNOWN: SheetKindDef = {
  icon: 'ct_sheet',
  note: () => 'unknown kind',
  size: () => [772, 620],
  svg: () => '<rect width="772" height="620" fill="#fff" stroke="#9aa3ad"/>',
  hint: 'This version of Kelderon cannot show this kind of sheet. It stays in the design as it is.',
};

export const kindOf = (sheet: ControlSheet): SheetKindDef => KINDS.get(sheet.kind ?? 'ladder') ?? UNKNOWN;
