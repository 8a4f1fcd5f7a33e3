// As much of SVG's styles as tells whether a shape is shown and whether it is filled.
import type { XmlElement } from './xml';

export interface Paint {
  visible: boolean;
  filled: boolean;
}
export const PLAIN: Paint = { visible: true, filled: true };

type Declaration = [property: string, value: string];

const declarationsIn = (text = ''): Declaration[] =>
  [...text.matchAll(/(?:^|;)\s*([\w-]+)\s*:([^;!]*)/g)].map(([, property, value]) => [
    property,
    value.trim(),
  ]);

const styleSheets = (element: XmlElement): string[] =>
  element.name === 'style' ? [element.text] : element.children.flatMap(styleSheets);

/** By selector. Drawing programs write only those of one tag, class or id. */
function rulesOf(root: XmlElement): Map<string, Declaration[]> {
  const rules = new Map<string, Declaration[]>();
  const sheets = styleSheets(root).join('\n');
  for (const rule of sheets.replace(/\/\*[\s\S]*?\*\//g, '').split('}')) {
    const [selectors, body] = rule.split('{');
    for (const selector of selectors.split(',').map(text => text.trim()))
      rules.set(selector, [...(rules.get(selector) ?? []), ...declarationsIn(body)]);
  }
  return rules;
}

/** Gives the paint of an element from that of its parent; null where neither it nor its children are shown. */
export function painter(root: XmlElement): (element: XmlElement, inherited: Paint) => Paint | null {
  const rules = rulesOf(root);
  return ({ name, attributes }, inherited) => {
    const classes = (attributes.get('class') ?? '').split(/\s+/).map(one => `.${one}`);
    const selected = [name, ...classes, `#${attributes.get('id')}`].flatMap(
      selector => rules.get(selector) ?? [],
    );
    const style = new Map([...attributes, ...selected, ...declarationsIn(attributes.get('style'))]);
    if (style.get('display') === 'none') return null;
    const own = (property: string) => (style.get(property) === 'inherit' ? undefined : style.get(property));
    const [visibility, fill] = [own('visibility'), own('fill')];
    return {
      visible: visibility ? visibility === 'visible' : inherited.visible,
      filled: fill ? fill !== 'none' && fill !== 'transparent' : inherited.filled,
    };
  };
}
