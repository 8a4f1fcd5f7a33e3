// What stands in a closed list.
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';

/**
 * The options of a `select`, and its caption, which ends in "…" where there is no room. The browser copies the chosen
 * option once, so one with other words has to be another element.
 */
export const captioned = <T>(
  list: readonly T[],
  key: (option: T) => string,
  draw: (option: T) => unknown,
) => html`
  <button><selectedcontent></selectedcontent></button>${repeat(list, key, draw)}`;
