// XML text as plain records, read by the browser where there is one. Nothing of it ever becomes
// part of a page.

export interface XmlElement {
  /** Without its namespace prefix. */
  name: string;
  attributes: Map<string, string>;
  children: XmlElement[];
  text: string;
}

/** The outermost element, or null when the text is not well-formed. */
export function parseXml(text: string, type: 'image/svg+xml' | 'text/xml' = 'text/xml'): XmlElement | null {
  return typeof DOMParser === 'undefined' ? readXml(text) : parseInPage(text, type);
}

function parseInPage(text: string, type: DOMParserSupportedType): XmlElement | null {
  const root = new DOMParser().parseFromString(text.replace(/^\uFEFF/, ''), type).documentElement;
  return !root || root.getElementsByTagName('parsererror').length || root.localName === 'parsererror'
    ? null
    : record(root);
}

const record = (e: Element): XmlElement => ({
  name: e.localName,
  attributes: new Map(Array.from(e.attributes, a => [a.name, a.value])),
  children: Array.from(e.children, record),
  text: e.textContent ?? '',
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

// Comments, CDATA, instructions, the document type with its own brackets, and tags. A quoted
// attribute may hold ">".
const MARKUP =
  /<!--[\s\S]*?-->|<!\[CDATA\[([\s\S]*?)\]\]>|<\?[\s\S]*?\?>|<!DOCTYPE(?:[^[>]*\[[\s\S]*?\]\s*>|[^>]*>)|<(\/?)([^\s/>"'<=]+)((?:[^"'>]|"[^"]*"|'[^']*')*)>/g;
const ATTRIBUTE = /([^\s=/]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;

/** The reader for Node, where there is no browser to ask. */
export function readXml(source: string): XmlElement | null {
  const top: XmlElement = { name: '', attributes: new Map(), children: [], text: '' };
  const open = [top];
  const names = [''];
  let end = 0;
  const addText = (text: string) => {
    for (const element of open) element.text += text;
  };
  for (const m of source.matchAll(MARKUP)) {
    const [all, cdata, closing, name, rest] = m;
    const between = source.slice(end, m.index);
    if (between.includes('<')) return null;
    if (open.length > 1 && between) addText(unescaped(between));
    end = m.index + all.length;
    if (cdata !== undefined) addText(cdata);
    if (!name) continue;
    if (closing) {
      if (names.pop() !== name || open.length < 2) return null;
      open.pop();
      continue;
    }
    const attributes = new Map<string, string>();
    for (const [, key, double, single] of rest.matchAll(ATTRIBUTE))
      attributes.set(key, unescaped(double ?? single));
    const element = { name: name.slice(name.indexOf(':') + 1), attributes, children: [], text: '' };
    open[open.length - 1].children.push(element);
    if (rest.endsWith('/')) continue;
    open.push(element);
    names.push(name);
  }
  return open.length === 1 && top.children.length === 1 && !source.slice(end).includes('<')
    ? top.children[0]
    : null;
}
