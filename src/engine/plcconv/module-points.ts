// Inputs and outputs by the names that program files have for them: Local:1:I.Data.4, Adapter:2:O.Data.7,
// Rack:I.Data[2].5, Drive:I.Speed.
import { groupBy } from '../../base/maps';
import {
  type ControlProject,
  type ControlSheet,
  isBox,
  isField,
  isHardware,
  namesOf,
  opensWhenOperated,
  type Part,
  type Program,
  referencesOn,
  type TagNames,
} from '../controls';

const MODULE = String.raw`[a-z_]\w*(?::\d+)?:S?[IOCS]\d*`;
const POINT = new RegExp(`^${MODULE}[.[]`, 'i');
/** Texts in quotes are found as well, since none of them is an input. */
export const POINTS_IN_TEXT = new RegExp(
  String.raw`'[^']*'|(?<![\w.:#])${MODULE}(?:\.\w+)+(?:\[\d+\](?:\.\d+)?)?`,
  'gi',
);

export const isModulePoint = (text: string): boolean => POINT.test(text);

/** Of Rack:I.Data[2].5 that is Rack:I.Data. */
export const wordOfPoint = (point: string): string => point.replace(/(\[\d+\])?(\.\d+)?$/, '');

/** A tag, and what is taken of it: INPUTS and .3, RACK_I_DATA and [2].5. */
export const partsOfTag = (tag: string): [name: string, rest: string] => {
  const end = tag.search(/[.[]/);
  return end < 0 ? [tag, ''] : [tag.slice(0, end), tag.slice(end)];
};

/** The tags that sheets ask for, if only for a bit of them. */
export function tagsAskedFor(sheets: ControlSheet[], names: TagNames): Set<string> {
  return new Set(sheets.flatMap(referencesOn).map(text => names.baseOf(text)));
}

/** Inputs and outputs that no device carries, by their tags in a program file. */
export function numberPoints(project: ControlProject): [tag: string, point: string][] {
  const names = namesOf(project);
  const asked = tagsAskedFor(project.sheets, names);
  return Object.entries(project.addresses ?? {}).flatMap(([tag, point]) =>
    asked.has(tag) ? [[names.formOf(tag), point]] : [],
  );
}

/**
 * By the tags of a program file, the inputs and outputs that they are. Empty unless every device has its own: a START
 * that is connected would start what a STOP that is not does not stop.
 */
export function connections(project: ControlProject, { parts, knows }: Program): Map<string, string> {
  const names = namesOf(project);
  const pointOf = ({ device, addr }: Part) => {
    const tag = names.textOf(device.tag);
    const [name, rest] = partsOfTag(device.type === 'ss3' ? `${tag}_${device.pos ?? 'C'}` : tag);
    // A tag means operated, and the input of a closed contact is on at rest.
    const isOther = isBox(device.type) || (isField(device.type) && opensWhenOperated(device));
    const isSame = !isOther && isModulePoint(addr) && addr.endsWith(rest);
    const point = isSame ? addr.slice(0, addr.length - rest.length) : '';
    return { name, point, isWired: !!addr || isHardware(device) };
  };
  const wired = [...groupBy(parts.all.filter(knows).map(pointOf), ({ name }) => name)].filter(([, all]) =>
    all.some(({ isWired }) => isWired),
  );
  if (wired.some(([, all]) => all.some(({ point }) => !point || point !== all[0].point))) return new Map();
  return new Map([
    ...numberPoints(project),
    ...wired.map(([name, [{ point }]]): [string, string] => [name, point]),
  ]);
}
