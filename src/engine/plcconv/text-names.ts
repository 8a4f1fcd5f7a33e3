// A project as program texts and files can write it: 1M is _1M there, and P-101 is P_101.
import { type ControlProject, devicesOf, isFormOf, namesOf, REFERENCES, sheetsOf } from '../controls';
import { fieldsOf, PARTS2 } from '../machine/parts';
import { isNumeric } from '../plcst';

export interface TextNames {
  project: ControlProject;
  /** The names that had to be written otherwise, with the form that each was given. */
  forms: ReadonlyMap<string, string>;
}

/** The given project itself where every name can stay. */
export function inTextForm(given: ControlProject): TextNames {
  const names = namesOf(given);
  const { forms } = names;
  if (!forms.size) return { project: given, forms };
  const project = structuredClone(given);
  const inText = (code: string) => code.replace(/\b[a-z_][\w:]*\.\d+\b/gi, bit => names.textOf(bit));
  for (const { e } of devicesOf(project)) {
    for (const key of REFERENCES) {
      const text = e[key];
      if (typeof text === 'string' && (key === 'tag' || !isNumeric(text)))
        Object.assign(e, { [key]: names.textOf(text) });
    }
    if (e.expr) e.expr = inText(e.expr);
  }
  for (const block of sheetsOf(project, 'fbd').flatMap(sheet => sheet.blocks))
    if (block.tag?.trim()) block.tag = names.textOf(block.tag);
  for (const widget of sheetsOf(project, 'hmi').flatMap(sheet => sheet.widgets))
    for (const key of ['tag', 'fault'] as const) if (widget[key]) widget[key] = names.textOf(widget[key]);
  for (const part of sheetsOf(project, 'machine').flatMap(sheet => sheet.parts)) {
    const fields = fieldsOf(part);
    for (const [key] of PARTS2[part.type].tags)
      if (fields[key]) fields[key] = names.textOf(String(fields[key]));
  }
  for (const sheet of sheetsOf(project, 'st')) sheet.code = inText(sheet.code);
  for (const step of sheetsOf(project, 'sfc').flatMap(sheet => sheet.steps)) {
    step.action = inText(step.action);
    for (const transition of step.trans) transition.cond = inText(transition.cond);
  }
  return { project, forms };
}

const MARK = 'Device ';

/** The description of a tag whose device is called otherwise begins with the device's name. */
export const describedAs = (name: string, desc = ''): string => `${MARK}${name}${desc && `\n${desc}`}`;

/** The device that a tag of a file stands for, and the rest of its description. */
export function deviceIn(tag: string, description: string): { name?: string; desc: string } {
  const [first, ...rest] = description.split('\n');
  const name = first.startsWith(MARK) ? first.slice(MARK.length).trim() : '';
  return isFormOf(tag, name) ? { name, desc: rest.join('\n') } : { desc: description };
}

/** What a reader of `text` has to know of the names in it. */
export const renamings = ({ forms }: TextNames, text: string): string[] =>
  [...forms].flatMap(([name, form]) =>
    new RegExp(`(?<!\\w)${form}(?!\\w)`).test(text) ? [`${name} is called ${form} here`] : [],
  );
