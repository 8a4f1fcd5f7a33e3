// The S-expressions that KiCad's libraries are written in.
import type { Vec2 } from '../../base/vec';

/** A bare atom is a string. Quoted ones are kept apart: a pin may be named "hide". */
export type Item = string | { quoted: string } | List;
export type List = Item[];

const DEEPEST = 200;
const [OPEN, CLOSE, QUOTE, BACKSLASH, BLANK] = [...'()"\\ '].map(sign => sign.charCodeAt(0));

/** The first list of the text. */
export function parseSexpr(text: string): List {
  let at = text.search(/\S/);
  if (text[at] !== '(') throw new Error('This is not a KiCad file');
  // The items of all open lists lie on one stack, so that each list is made once, at its final size.
  const items: Item[] = [];
  const begun: number[] = [];
  while (at < text.length) {
    const from = at;
    let code = text.charCodeAt(at++);
    if (code === OPEN) {
      if (begun.push(items.length) > DEEPEST) throw new Error('This is not a KiCad file');
    } else if (code === CLOSE) {
      const list = items.splice(begun.pop()!);
      if (!begun.length) return list;
      items.push(list);
    } else if (code === QUOTE) {
      while (at < text.length && (code = text.charCodeAt(at++)) !== QUOTE) if (code === BACKSLASH) at++;
      items.push({ quoted: unescaped(text.slice(from + 1, at - 1)) });
    } else if (code > BLANK) {
      while ((code = text.charCodeAt(at)) > BLANK && code !== OPEN && code !== CLOSE) at++;
      items.push(text.slice(from, at));
    }
  }
  throw new Error('The file ends in the middle of a part (a bracket is not closed)');
}

const unescaped = (text: string): string =>
  text.includes('\\') ? text.replace(/\\(.)/gs, (_, sign) => (sign === 'n' ? '\n' : sign)) : text;

export const isList = (item: Item | undefined): item is List => Array.isArray(item);

export const textOf = (item: Item | undefined): string =>
  typeof item === 'string' ? item : !item || isList(item) ? '' : item.quoted;

/** 0 for what is no number. */
export function numberOf(item: Item | undefined): number {
  const value = Number(textOf(item));
  return Number.isFinite(value) ? value : 0;
}

export const child = (list: List | undefined, name: string): List | undefined =>
  list?.find((item): item is List => isList(item) && item[0] === name);

export const children = (list: List | undefined, name: string): List[] =>
  list?.filter((item): item is List => isList(item) && item[0] === name) ?? [];

export const childText = (list: List, name: string): string => textOf(child(list, name)?.[1]);

const asPoint = (list: List): Vec2 => [numberOf(list[1]), numberOf(list[2])];

export function childPoint(list: List, name: string): Vec2 | undefined {
  const found = child(list, name);
  return found && asPoint(found);
}

/** The corners of a polyline or polygon. */
export const pointsOf = (list: List): Vec2[] => children(child(list, 'pts'), 'xy').map(asPoint);

/** A name without the library before it. */
export const bareName = (name: string): string => name.slice(name.lastIndexOf(':') + 1);
