// The tags and routines of an L5X file, read in one pass: a project's file can be 50 MB.
import { SaxesParser } from 'saxes';
import { isModulePoint, POINTS_IN_TEXT, wordOfPoint } from './module-points';
import { tagName } from './parse-rung';
import { type NamedTag, otherNames } from './other-names';
import { programTags } from './program-tags';

export interface FileRung {
  number?: string;
  text: string;
  comment: string;
}
/** `program` tells routines of the same name apart. */
export interface FileRoutine {
  name: string;
  type: string;
  program: number;
  isMain?: boolean;
  rungs: FileRung[];
  lines: string[];
}
export interface L5XFile {
  descriptions: Map<string, string>;
  /** The inputs and outputs that tags stand for, whole words of them too: INPUTS is Local:1:I.Data. */
  addresses: Map<string, string>;
  /** Also those of timers inside structures and arrays: PUMP_STARTTMR, T[2]. */
  presets: Map<string, number>;
  /** The tags that start with a value other than 0, with that value where it is a single one. */
  starts: Map<string, string>;
  routines: FileRoutine[];
  /** Which tags have another name than in the file, in words. */
  renamed: string[];
}

interface TagRead extends NamedTag {
  start?: string;
  /** By the way from the tag to the timer: "" for one that is a timer itself. */
  presets: [path: string, preset: number][];
}

/** What these have counted is no value that a program relies on; their presets are read. */
const RECORDS = ['TIMER', 'COUNTER', 'CONTROL'];

/** What a structure or an array holds. */
const PARTS = ['StructureMember', 'ArrayMember', 'Element'];

const isStart = (element: string, member = '', value = '') =>
  ['DataValue', 'DataValueMember', 'Element'].includes(element) &&
  !['PRE', 'ACC', 'LEN', 'POS'].includes(member) &&
  Number(value) !== 0;

export function readL5X(text: string): L5XFile {
  if (!/<RSLogix5000Content|<Routine\b/.test(text))
    throw new Error('That does not look like an L5X file (no routines in it)');
  const file: L5XFile = {
    descriptions: new Map(),
    addresses: new Map(),
    presets: new Map(),
    starts: new Map(),
    routines: [],
    renamed: [],
  };
  const tags: TagRead[] = [];
  const programs = new Map<number, string>();
  /** The program whose tags are being read; 0 outside of all. */
  let scope = 0;
  let tag: TagRead | undefined;
  let [content, program, keepsCount] = ['', 0, false];
  /** From the tag to the value being read. */
  const path: string[] = [];
  /** All CDATA sections of the element being read; the blanks around them are only layout. */
  let sections: string | undefined;
  let main: string | undefined;
  let routine: FileRoutine | undefined;
  let rung: FileRung | undefined;
  const parser = new SaxesParser();
  parser.on('text', more => (content += more));
  parser.on('cdata', more => (sections = (sections ?? '') + more));
  parser.on('opentag', ({ name, attributes }) => {
    const { Name, Type, Value, Number: number, MainRoutineName, DataType, AliasFor, Dimensions } = attributes;
    if (PARTS.includes(name)) path.push(Name ? `_${tagName(Name)}` : (attributes.Index ?? ''));
    if (['Description', 'Comment', 'Text', 'Line', 'Data'].includes(name))
      [content, sections] = ['', undefined];
    else if (name === 'Program') {
      [program, main] = [program + 1, MainRoutineName];
      scope = program;
      programs.set(program, Name ?? '');
    }
    // The routines of a user's instruction run only through it: none of them is the main one.
    else if (name === 'AddOnInstructionDefinition') [program, main] = [program + 1, name];
    else if (name === 'Tag') {
      keepsCount = RECORDS.includes(DataType);
      tag = { program: scope, name: tagName(Name), presets: [], alias: AliasFor };
      tag.isRecordArray = keepsCount && !!Dimensions;
      tags.push(tag);
    } else if (name === 'DataValueMember' && tag && ['PRE', 'LEN'].includes(Name) && /^-?\d+$/.test(Value))
      tag.presets.push([path.join(''), Number(Value)]);
    else if (isStart(name, Name, Value) && tag && !keepsCount) tag.start = name === 'DataValue' ? Value : '';
    else if (name === 'Rung') routine?.rungs.push((rung = { number, text: '', comment: '' }));
    else if (name === 'Routine') {
      routine = {
        name: Name ?? 'Routine',
        type: Type ?? 'RLL',
        program,
        isMain: main ? main === Name : undefined,
        rungs: [],
        lines: [],
      };
      file.routines.push(routine);
    }
  });
  parser.on('closetag', ({ name }) => {
    const read = () => (sections ?? content).trim();
    if (PARTS.includes(name)) path.pop();
    if (name === 'Description' && tag && read()) tag.description = read();
    else if (name === 'Data' && tag && !keepsCount && /[1-9]|'[^']/.test(read()))
      tag.start = /^[-\d.e+]+$/i.test(read()) ? read() : '';
    else if (name === 'Comment' && rung) rung.comment = read();
    else if (name === 'Text' && rung) rung.text = read();
    else if (name === 'Line') routine?.lines.push(sections ?? content);
    else if (name === 'Tag') tag = undefined;
    else if (name === 'Program') scope = 0;
    else if (name === 'Rung') rung = undefined;
    else if (name === 'Routine') routine = undefined;
  });
  try {
    parser.write(text).close();
  } catch (error) {
    throw new Error(`That L5X file is damaged (${(error as Error).message})`);
  }
  for (const tag of tags) tag.holds = tag.start !== undefined || tag.presets.length > 0;
  const texts = file.routines.flatMap(({ program, rungs, lines }) =>
    [...rungs.map(rung => rung.text), ...lines].map(text => ({ program, text })),
  );
  const others = otherNames(tags, texts);
  const { nameOf, inText, renamed } = programTags(tags.filter(others.isLeft), programs);
  // A name that stays has its own description, and else that of one that goes.
  for (const tag of tags.sort((a, b) => Number(others.isLeft(a)) - Number(others.isLeft(b)))) {
    const { description, start, presets, program } = tag;
    const point = tag.alias && others.targetOf(tag);
    if (point && isModulePoint(point)) {
      const name = tagName(others.inText({ program, text: point }));
      if (others.isLeft(tag)) file.addresses.set(nameOf(tag), point);
      // The name goes with the alias, so that the device says whose it was.
      else file.descriptions.set(name, description ?? file.descriptions.get(name) ?? tag.name);
    }
    if (description) file.descriptions.set(nameOf(tag), description);
    if (start !== undefined) file.starts.set(nameOf(tag), start);
    for (const [path, preset] of presets) file.presets.set(nameOf(tag) + others.partName(tag, path), preset);
  }
  for (const routine of file.routines) {
    const { program } = routine;
    const own = (text: string) => inText(others.inText({ program, text }), program);
    const withoutPoints = (text: string) =>
      text.replace(POINTS_IN_TEXT, point => {
        if (!isModulePoint(point)) return point;
        const word = wordOfPoint(point);
        file.addresses.set(tagName(word), word);
        return tagName(point);
      });
    for (const rung of routine.rungs) {
      rung.text = own(rung.text);
      withoutPoints(rung.text);
    }
    routine.lines = routine.lines.map(line => withoutPoints(own(line)));
  }
  return { ...file, renamed };
}
