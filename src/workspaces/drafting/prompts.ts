// What a command asks, how the question reads, and what typed text means to it.
import { toDegrees, toRadians } from '../../base/numbers';
import { showNumber } from '../../base/units';
import type { Vec2 } from '../../base/vec';
import { add, dist, len, polar, sub, unit } from '../../base/vec2';
import { capital, inWords } from '../../base/words';
import { along, ang } from '../../engine/draft/curves';
import type { DraftEntity, Shape } from '../../engine/draft/types';

/** What a cancelled prompt fails with; it ends the command quietly. */
export const CANCEL = Symbol('cancel');

/** For prompts at which an empty entry ends the command. */
export async function need<T>(asked: Promise<T | null | undefined>): Promise<T> {
  const answer = await asked;
  if (answer == null) throw CANCEL;
  return answer;
}

export interface Picked<E = DraftEntity> {
  e: E;
  p: Vec2;
}

/** A keyword or a text is a string; an empty entry without a default is undefined. */
export type Answer = Vec2 | number | string | Picked | undefined;

export interface PromptOptions<K extends string = string> {
  /** What relative input, ortho and the guide line start from. */
  base?: Vec2;
  /** Each has its short form in capitals. */
  keywords?: K[];
  def?: number | string;
  showDef?: boolean;
  /** A bare number at a point prompt answers as a number. */
  number?: boolean;
  /** The number is no length, so the drawing's unit has nothing to do with it. */
  plain?: boolean;
  /** The preview for a position of the cursor. */
  rubber?: (p: Vec2) => (Shape | null)[];
  filter?: (e: DraftEntity) => boolean;
  /** An entity prompt takes a point in empty space too. */
  orPoint?: boolean;
}

export interface DraftPrompt extends PromptOptions {
  kind: 'point' | 'number' | 'string' | 'keyword' | 'entity' | 'selection';
  text: string;
  resolve(answer: Answer): void;
  reject(reason: unknown): void;
}

export function promptText({ text, keywords, def, showDef }: DraftPrompt): string {
  const shown = typeof def === 'number' ? showNumber(def, 4) : def;
  const choices = keywords?.length ? ` [${keywords.join('/')}]` : '';
  return `${text}${choices}${shown !== undefined && showDef !== false ? ` <${shown}>` : ''}:`;
}

export function keywordOf({ kind, keywords = [] }: DraftPrompt, text: string): string | undefined {
  const typed = text.toUpperCase();
  return (
    keywords.find(word => word.toUpperCase() === typed) ??
    keywords.find(word => /[A-Z0-9]+/.exec(word)?.[0] === typed) ??
    keywords.find(word => kind === 'keyword' && word.toUpperCase().startsWith(typed))
  );
}

/** The point on the horizontal or vertical through `base` that is nearer to `p`. */
export const squared = (base: Vec2, p: Vec2): Vec2 =>
  Math.abs(p[0] - base[0]) >= Math.abs(p[1] - base[1]) ? [p[0], base[1]] : [base[0], p[1]];

interface Typist {
  num(text: string, plain?: boolean): number;
  last: Vec2 | null;
  cur: Vec2;
  ortho: boolean;
}

function typedPoint(ui: Typist, text: string, base?: Vec2): Vec2 | null {
  const relative = text.startsWith('@');
  const rest = text.slice(Number(relative));
  const from = base ?? ui.last ?? [0, 0];
  if (rest.includes('<')) {
    const [distance, ...angle] = rest.split('<');
    return polar(
      relative || base ? from : [0, 0],
      ui.num(distance),
      toRadians(ui.num(angle.join('<'), true)),
    );
  }
  if (rest.includes(',')) {
    const [x, y] = rest.split(',').map(part => ui.num(part));
    return relative ? add(from, [x, y]) : [x, y];
  }
  if (!base || !/^[\d+\-.]/.test(rest)) return null;
  const toward = sub(ui.ortho ? squared(base, ui.cur) : ui.cur, base);
  return along(base, len(toward) < 1e-12 ? [1, 0] : unit(toward), ui.num(rest));
}

/** "x,y", "@dx,dy", "@distance<angle", or a distance toward the cursor. */
export function parsePoint(ui: Typist, text: string, base?: Vec2): Vec2 | null {
  const p = typedPoint(ui, text, base);
  return p?.every(Number.isFinite) ? p : null;
}

/** What became of "12,5" where a number was asked for too: many people write their decimals that way. */
export function commaNote({ text, base, plain }: DraftPrompt, typed: string, p: Vec2): string | undefined {
  if (!/^\d+,\d+$/.test(typed)) return undefined;
  const number = typed.replace(',', '.');
  const length = capital(/radius|diameter|height/.exec(text)?.[0] ?? 'distance');
  const taken = !base
    ? `First point ${typed}`
    : /angle/.test(text)
      ? `Angle ${showNumber(toDegrees(ang(base, p)))}°, through the point ${typed}`
      : plain
        ? `The point ${typed}`
        : `${length} ${showNumber(dist(base, p), 4)}, through the point ${typed}`;
  return `${taken}. For ${inWords(number)} type ${number}`;
}
