// Which tag a text means. People call their devices 1M, P-101, JOG+ or I0.0, while a program text knows only
// letters, digits and "_": there each such name has a form of its own, P_101 for P-101.
import { addTo } from '../../../base/maps';
import { isKeyword, isNumeric, remembering } from '../../plcst';
import { isBitNumber, isSystem, tagForm, type TagRef } from './refs';

/** A name ends at an index, at a member and at the signs that part the entries of a list. */
const REFERENCE = /^([^[\],;='"\p{Cc}]+?)(?:\[([^\]]+)\])?(?:\.(\w+))?$/u;
const PLAIN_NAME = /^[A-Z_][\w:]*$/;

/** Can stand in a program text as it is. */
const isPlain = (name: string) => PLAIN_NAME.test(name) && name === name.toUpperCase() && !isKeyword(name);

/** A word with which a program text can begin a name: _1M, _TO. */
export const asWord = (word: string): string => (isPlain(word) ? word : `_${word}`);

/** Most languages refuse a name with two "_" in a row, or one at its end. */
function spoken(name: string): string {
  const words = name
    .toUpperCase()
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replaceAll('+', '_PLUS_')
    .replace(/-(?!\w)|(?<!\w)-/g, '_MINUS_');
  return asWord(words.replace(/[\W_]+/g, '_').replace(/^_|_$/g, ''));
}

const SIGNS = new Map([
  ['+', 'PLUS'],
  ['-', 'MINUS'],
  [' ', 'SPACE'],
  ['/', 'SLASH'],
  ['.', 'DOT'],
]);

/** Every sign in words, for names that would otherwise share their form. */
function spelled(name: string): string {
  const inWords = (sign: string) =>
    /\w/.test(sign) ? sign : `_${SIGNS.get(sign) ?? sign.codePointAt(0)!.toString(16)}_`;
  const words = [...name].map(inWords).join('').replace(/_+/g, '_');
  return asWord(words.replace(/_$/, '').toUpperCase());
}

/** Whether a program text would call the device so. */
export const isFormOf = (form: string, name: string): boolean =>
  !isPlain(name) && [spoken(name), spelled(name)].includes(form);

interface Sources {
  /** These stand for themselves, whatever looks like them. */
  own: Iterable<string>;
  /** Devices whose whole text is the name, though it reads like a bit or a number: I0.0, 101. */
  whole: Iterable<string>;
  /** Names that nothing but a screen, a diagram or a machine uses. */
  others: Iterable<string>;
}

const written = (name: string, index: string | null, member: string | null) =>
  name + (index === null ? '' : `[${index}]`) + (member === null ? '' : `.${member}`);

const shared = (forms: Map<string, string[]>, form: string) => (forms.get(form)?.length ?? 0) > 1;

export class TagNames {
  /** Forms that could mean several names, and so mean none of them. */
  readonly unclear = new Map<string, string[]>();
  private readonly own: Set<string>;
  private readonly whole: Set<string>;
  /** What the names that no program text can write are called there. */
  readonly forms = new Map<string, string>();
  private readonly byForm = new Map<string, string>();

  constructor({ own, whole, others }: Sources) {
    this.whole = new Set(whole);
    this.own = new Set([...own, ...this.whole]);
    for (const name of others) if (!isPlain(name)) this.own.add(name);
    const odd = [...this.own].filter(name => !isPlain(name));
    const [short, old] = [new Map<string, string[]>(), new Map<string, string[]>()];
    for (const name of odd) {
      addTo(short, spoken(name), name);
      addTo(old, tagForm(name), name);
    }
    for (const name of odd) {
      let form = spoken(name);
      if (shared(short, form) || shared(old, form) || this.own.has(form)) form = spelled(name);
      while (this.own.has(form) || this.byForm.has(form) || shared(old, form)) form += '_2';
      this.forms.set(name, form);
      this.byForm.set(form, name);
    }
    // Diagrams and machines used to keep this form of what was typed.
    for (const [form, names] of old) {
      if (this.own.has(form)) continue;
      if (names.length > 1) this.unclear.set(form, names);
      else if (!this.byForm.has(form)) this.byForm.set(form, names[0]);
    }
  }

  private readonly parsed = remembering((typed): TagRef | null => {
    const text = typed.trim();
    const device = [text, text.toUpperCase()].find(name => this.whole.has(name));
    if (device) return { b: device, idx: null, m: null };
    const found = isNumeric(text) ? null : REFERENCE.exec(text);
    return found && { b: this.nameOf(found[1].trim()), idx: found[2] ?? null, m: found[3] ?? null };
  }, 20_000);

  private nameOf(typed: string): string {
    if (this.own.has(typed)) return typed;
    const upper = typed.toUpperCase();
    return this.own.has(upper) ? upper : (this.byForm.get(upper) ?? typed);
  }

  /** Null for what names nothing. */
  refOf(text: string | number | null | undefined): TagRef | null {
    return typeof text === 'string' ? this.parsed(text) : null;
  }

  /** Whether the project has a tag of that name, where it is not a plain word. */
  knows(text: string): boolean {
    const ref = this.refOf(text);
    return !!ref && (isPlain(ref.b) || this.own.has(ref.b));
  }

  /** The tag without index and member. */
  baseOf(text: string | number | undefined): string {
    return this.refOf(text)?.b ?? String(text ?? '');
  }

  /** The reference by the name of its tag, in whatever form that was written. */
  fullOf(text: string): string {
    const ref = this.refOf(text);
    return ref ? written(ref.b, ref.idx, ref.m) : text;
  }

  /** The device that a ladder text belongs to: TR1 for TR1.DN, but Q0.1 is one of its own beside Q0.2. */
  deviceOf(text: string): string {
    const ref = this.refOf(text);
    return ref && ref.idx === null && !isBitNumber(ref.m) ? ref.b : this.fullOf(text);
  }

  /** What a program text calls a name; the same for the same devices. */
  formOf(name: string): string {
    return this.forms.get(name) ?? name;
  }

  /** A whole reference as a program text writes it. */
  textOf(text: string): string {
    const ref = this.refOf(text);
    if (!ref) return text;
    return written(this.formOf(ref.b), ref.idx && this.textOf(ref.idx), ref.m);
  }
}

/** Without a project every name stands for itself. */
export const ANY_NAMES = new TagNames({ own: [], whole: [], others: [] });

/** A name as it is kept: in capitals, with one blank between two words. */
export const typedName = (text: string): string => text.trim().replace(/\s+/g, ' ').toUpperCase();

/** Why a typed text can name no tag; undefined when it can, and when it is empty. */
export function nameProblem(text: string): string | undefined {
  const name = typedName(text);
  if (!name || isNumeric(name)) return;
  if (isSystem(name)) return `${name} is a system tag: pick another name`;
  if (!ANY_NAMES.refOf(name))
    return `${name} cannot be a name: leave out brackets, commas, semicolons, quotes and =`;
}
