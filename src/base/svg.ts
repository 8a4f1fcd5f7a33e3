// SVG elements as text. Numbers are rounded and texts escaped, so that no attribute can become markup.
import { escapeMarkup } from './escape';
import { roundTo } from './numbers';

export type Attributes = Record<string, string | number | undefined>;

/** `markup` goes inside as it is. */
export function element(name: string, attributes: Attributes, markup = ''): string {
  let written = '';
  for (const [key, value] of Object.entries(attributes)) {
    if (value !== undefined)
      written += ` ${key}="${typeof value === 'number' ? roundTo(value, 2) : escapeMarkup(value)}"`;
  }
  return `<${name}${written}>${markup}</${name}>`;
}
