// XML elements as plain records, read by the browser where there is one. Nothing of the text ever
// becomes part of a page.

export interface XmlElement {
  /** Without its namespace prefix. */
  name: string;
  attributes: Map<string, string>;
  children: XmlElement[];
}

/** The outermost element, or null when the text is not well-formed. */
export function parseSvg(text: string): XmlElement | null {
  if (typeof DOMParser === 'undefined') return readXml(text);
  const parsed = new DOMParser().parseFromString(text, 'image/svg+xml');
  return parsed.querySelector('parsererror') ? null : record(parsed.documentElement);
}

const record = (e: Element): XmlElement => ({
  name: e.localName,
  attributes: new Map(Array.from(e.attributes, a => [a.name, a.value])),
  children: Array.from(e.children, record),
});

const ENTITIES = new Map([
  ['lt', '<'],
  ['gt', '>'],
  ['amp', '&'],
  ['quot', '"'],
  ['apos', "'"],
]);

const unescaped = (text: string): string =>
  text.replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|(\w+));/gi, (all, hex, decimal, name) => {
    if (name) return ENTITIES.get(name) ?? all;
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
    return code <= 0x10ffff ? String.fromCodePoint(code) : all;
  });

// Comments, CDATA, instructions, the document type with its own brackets, and tags, whose quoted
// attributes may hold ">".
const MARKUP =
  /<!--[\s\S]*?-->|<!\[CDATA\[[\s\S]*?\]\]>|<\?[\s\S]*?\?>|<!DOCTYPE[^[>]*(?:\[[\s\S]*?\]\s*)?>|<(\/?)([^\s/>"'<=!?]+)((?:[^"'<>]|"[^"<]*"|'[^'<]*')*)>/g;
const ATTRIBUTE = /([^\s=/]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;

/** The reader for Node, where there is no browser to ask. */
function readXml(text: string): XmlElement | null {
  const top: XmlElement = { name: '', attributes: new Map(), children: [] };
  const open = [{ tag: '', element: top }];
  let end = 0;
  for (const m of text.matchAll(MARKUP)) {
    const [all, closing, tag, rest] = m;
    if (text.slice(end, m.index).includes('<')) return null;
    end = m.index + all.length;
    if (!tag) continue;
    if (closing) {
      if (open.length < 2 || open.pop()!.tag !== tag) return null;
      continue;
    }
    const attributes = new Map<string, string>();
    for (const [, key, double, single] of rest.matchAll(ATTRIBUTE))
      attributes.set(key, unescaped(double ?? single));
    const element = { name: tag.slice(tag.indexOf(':') + 1), attributes, children: [] };
    open[open.length - 1].element.children.push(element);
    if (!rest.endsWith('/')) open.push({ tag, element });
  }
  const whole = open.length === 1 && top.children.length === 1 && !text.slice(end).includes('<');
  return whole ? top.children[0] : null;
}
