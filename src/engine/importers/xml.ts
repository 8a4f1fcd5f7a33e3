// XML elements as plain records. Nothing of the text ever becomes part of a page.
import { SaxesParser } from 'saxes';

export interface XmlElement {
  /** Without its namespace prefix. */
  name: string;
  attributes: Map<string, string>;
  children: XmlElement[];
  /** What stands between its children. */
  text: string;
}

/** Drawing programs name their namespaces and styles so. What an entity holds is not expanded again. */
const ENTITY = /<!ENTITY\s+([\w.:-]+)\s+(["'])([\s\S]*?)\2\s*>/g;

/** The outermost element, or null when the text is not well-formed. */
export function parseSvg(text: string): XmlElement | null {
  const open: XmlElement[] = [{ name: '', attributes: new Map(), children: [], text: '' }];
  const parser = new SaxesParser();
  parser.on('doctype', doctype => {
    for (const [, name, , value] of doctype.matchAll(ENTITY)) parser.ENTITIES[name] = value;
  });
  parser.on('opentag', ({ name, attributes }) => {
    const element = {
      name: name.slice(name.indexOf(':') + 1),
      attributes: new Map(Object.entries(attributes)),
      children: [],
      text: '',
    };
    open.at(-1)!.children.push(element);
    open.push(element);
  });
  for (const kind of ['text', 'cdata'] as const)
    parser.on(kind, text => {
      open.at(-1)!.text += text;
    });
  parser.on('closetag', () => open.pop());
  try {
    parser.write(text).close();
  } catch {
    return null;
  }
  return open[0].children[0];
}
