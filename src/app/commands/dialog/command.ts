// The live command: its values, the picks that go into them, and its preview.
import type { FeatureRecord } from '../../../engine/kernel/types';
import { setHeldUp, setStatus } from '../../../ui/status';
import { rebuild } from '../../document/rebuild';
import { isPieceOf } from '../../selection/pieces';
import { sameItem } from '../../selection/same-item';
import type { SelectionItem } from '../../selection/types';
import { A } from '../../state';
import { renderDialog, setDialogError } from './dialog';
import { onDialogDrawn, openEdgeLoop } from '../hooks';
import { isMovedFace } from '../kit/before';
import { Wanted } from '../kit/needed';
import { isShown, keepPickField, readExprs } from './numbers';
import { editedRecord, makeRecord } from './record';
import type { Command, CommandDef, DialogField, TypedText, Values } from '../types';

/** Keystrokes closer together than this give one preview. */
const QUIET_MS = 60;
/** A preview that takes longer than this would hold the pointer up in each frame of a drag. */
const SLOW_MS = 250;
/** In a drag with slow previews the next one waits until the pointer has stood still for so long. */
const REST_MS = 500;

export class LiveCommand implements Command {
  editId: string | null;
  values: Values;
  fields: DialogField[] = [];
  known = new Map<string, DialogField>();
  activeField: DialogField | null = null;
  standIn: Command['standIn'] = null;
  preview: FeatureRecord | null = null;
  newId: string | null = null;
  profileSketch: string | null = null;
  tab = 0;
  collapsed: Record<string, boolean> = {};
  exprs: Record<string, string> = {};
  typed: Record<string, TypedText> = {};
  asOpened: Command['asOpened'] = {};
  error = '';
  spared: Command['spared'];
  areasClicked: Command['areasClicked'];
  tone: Command['tone'] = '';
  _shown?: Values;
  private timer: ReturnType<typeof setTimeout> | null = null;
  /** How long the last preview took. */
  private took = 0;
  /** The pending frame of a drag; the end of the drag cancels it. */
  _raf: number | null = null;

  constructor(
    public def: CommandDef,
    public record: FeatureRecord | null,
  ) {
    this.editId = record?.id ?? null;
    this.values = def.defaults?.(record) ?? {};
    this.loadFields();
  }

  /** Reads the fields again, which may differ from tab to tab. */
  loadFields(): void {
    this.fields = this.def.fields?.(this) ?? [];
    const fresh = this.fields.filter(field => !this.known.has(field.key));
    for (const field of this.fields) this.known.set(field.key, field);
    readExprs(this, fresh);
    keepPickField(this);
  }

  redraw(): void {
    renderDialog();
  }

  allSelections(): SelectionItem[] {
    return this.fields
      .filter(field => field.type === 'sel' && field.filter !== 'profiles')
      .flatMap(field => this.values[field.key] ?? []);
  }

  addSelection(field: DialogField, item: SelectionItem, onlyAdd = false): void {
    const chain = this.def.chainOpen && item.kind === 'edge' && this.values.chain !== false && !onlyAdd;
    const loop = chain ? openEdgeLoop(item) : [];
    if (loop.length > 1) this.toggleLoop(field, item, loop);
    else this.toggleItem(field, item, onlyAdd);
    field.onChange?.(this.values[field.key], this);
    renderDialog();
    this.update();
  }

  private toggleLoop(field: DialogField, item: SelectionItem, loop: SelectionItem[]): void {
    const list: SelectionItem[] = this.values[field.key] ?? [];
    const others = list.filter(one => !loop.some(edge => sameItem(edge, one)));
    const picked = list.some(one => sameItem(one, item));
    this.values[field.key] = picked ? others : [...others, ...loop];
  }

  private toggleItem(field: DialogField, item: SelectionItem, onlyAdd: boolean): void {
    const list: SelectionItem[] = this.values[field.key] ?? [];
    const at = list.findIndex(one => isPieceOf(item, one) || isMovedFace(item, one, this));
    if (at < 0) this.values[field.key] = field.single ? [item] : [...list, item];
    else if (!onlyAdd) this.values[field.key] = list.toSpliced(at, 1);
    else this.values[field.key] = list;
    const next = this.fields.slice(this.fields.indexOf(field) + 1).find(other => isShown(other, this));
    const filled = field.single && this.values[field.key].length > 0;
    if (filled && next?.type === 'sel' && !this.values[next.key]?.length) this.activeField = next;
  }

  fill(field: DialogField, items: SelectionItem[]): void {
    const picks = field.single ? items.slice(0, 1) : items;
    this.values[field.key] = picks;
    this.spared = { picks, count: items.length - picks.length };
    field.onChange?.(picks, this);
  }

  toggleProfile(region: number): void {
    const picked: number[] = this.values.profiles ?? [];
    const isOut = picked.includes(region);
    this.values.profiles = isOut ? picked.filter(i => i !== region) : [...picked, region];
    this.areasClicked = { left: isOut && !this.areasClicked ? this.values.profiles : undefined };
    renderDialog();
    this.update();
  }

  private waits(): boolean {
    const { activeField: field } = this;
    return !!field && !this.values[field.key]?.length;
  }

  /** Asks for a preview of the latest values. */
  update(): void {
    if (A.dragging && this.took <= SLOW_MS) {
      this.inNextFrame();
      return;
    }
    if (this._raf !== null) cancelAnimationFrame(this._raf);
    if (this.timer) clearTimeout(this.timer);
    this._raf = null;
    if (!this.announce()) setHeldUp('Building the preview…');
    this.timer = setTimeout(
      () => {
        this.timer = null;
        // Moves of the pointer come with the frames, and may be late.
        if (A.dragging) this.inNextFrame();
        else this._run();
      },
      A.dragging ? REST_MS : QUIET_MS,
    );
  }

  private inNextFrame(): void {
    this._raf ??= requestAnimationFrame(() => {
      this._raf = null;
      this._run();
    });
  }

  announce(): boolean {
    const text = this.def.status?.(this);
    if (text) setStatus(text);
    return !!text;
  }

  /** True when a preview was still to come. */
  cancelPreview(): boolean {
    const pending = this.timer !== null || this._raf !== null;
    if (this.timer) clearTimeout(this.timer);
    if (this._raf !== null) cancelAnimationFrame(this._raf);
    this.timer = this._raf = null;
    setHeldUp(null);
    return pending;
  }

  _run(): void {
    const start = performance.now();
    try {
      this.build();
    } finally {
      this.took = performance.now() - start;
      setHeldUp(null);
    }
  }

  private build(): void {
    if (A.dragging && attempt(() => this.def.dragMove?.(this))) return;
    let failure: Error | undefined;
    try {
      this.preview = makeRecord(this);
    } catch (error) {
      this.preview = null;
      failure = error as Error;
    }
    const asks = !!failure && (failure instanceof Wanted || this.waits());
    const edited = asks && editedRecord(this);
    // What the feature has taken away is there to be picked again.
    if (edited) this.preview = { ...edited, suppressed: true };
    if (this.preview) this.preview.id = this.editId ?? idOfNew(this, this.preview);
    setDialogError(failure?.message ?? '', asks ? 'info' : '');
    attempt(() => this.def.live?.(this));
    if (!this.def.sketch) rebuild();
    // Handles may stand on what the preview has made.
    onDialogDrawn();
    if (this.def.status) setStatus('Ready');
    this._shown = { ...this.values };
  }
}

/** The preview is called as the feature will be, so that OK finds it built. */
export function idOfNew(cmd: Command, { type }: FeatureRecord): string {
  const prefix = type.slice(0, 2);
  if (!cmd.newId?.startsWith(prefix)) cmd.newId = A.nid(prefix);
  return cmd.newId;
}

/** A hook that fails takes only itself away, not the preview. */
function attempt<T>(run: () => T): T | undefined {
  try {
    return run();
  } catch (error) {
    console.warn('A live preview failed', error);
    return undefined;
  }
}
