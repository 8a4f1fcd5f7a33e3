// Names of a file that stand for another tag or a part of one. Here every name is a tag of its own: so an alias is
// written out where the program also uses what it stands for, an input has one name, and the timers of an array become
// T_0, T_1…
import { addTo, groupBy } from '../../base/maps';
import { isModulePoint, POINTS_IN_TEXT, wordOfPoint } from './module-points';
import type { FileTag } from './program-tags';

export interface NamedTag extends FileTag {
  /** What an alias stands for. */
  alias?: string;
  /** Timers, counters or controls. */
  isRecordArray?: boolean;
  description?: string;
  /** It has a preset or a starting value. */
  holds?: boolean;
}

interface ProgramText {
  program: number;
  text: string;
}

export interface OtherNames {
  inText(text: ProgramText): string;
  /** False for an alias that is written out everywhere. */
  isLeft(tag: NamedTag): boolean;
  /** What an alias stands for in the end, also where that is another one. */
  targetOf(tag: NamedTag): string;
  /** Of a timer in a tag, by the way to it: [2]. */
  partName(tag: NamedTag, path: string): string;
}

/** A tag and what is taken of it. Texts in quotes and calls are none, nor is the routine that a rung calls. */
const USE = /'[^']*'|(?<![\w.:#])(?<!\bJSR\()([a-z_][\w:]*)(?![\w:]|\s*\()(?=((?:\.\w+|\[[^\]]*\])*))/gi;
const ELEMENT = /^\[(\d+)\]/;

/** FLAGS of FLAGS.3 */
const wholesOf = (use: string) => [...use.matchAll(/[.[]/g)].map(({ index }) => use.slice(0, index));

const keyOf = ({ program, name }: FileTag) => `${program} ${name}`;

export function otherNames(tags: NamedTag[], texts: ProgramText[]): OtherNames {
  if (!tags.some(tag => tag.alias || tag.isRecordArray))
    return {
      inText: ({ text }) => text,
      isLeft: () => true,
      targetOf: ({ name }) => name,
      partName: (_, path) => path,
    };
  const known = new Map(tags.map(tag => [keyOf(tag), tag]));
  const tagOf = (name: string, program: number) =>
    known.get(`${program} ${name.toUpperCase()}`) ?? known.get(`0 ${name.toUpperCase()}`);
  const targetOf = ({ alias = '', program }: NamedTag, depth = 0): string => {
    const [base] = /^[\w:]*/.exec(alias)!;
    const next = tagOf(base, program);
    return (next?.alias && depth < 20 ? targetOf(next, depth + 1) : base) + alias.slice(base.length);
  };

  /** By what is used, whole or in part, the names that the programs have for it. */
  const [used, partly] = [new Map<string, string[]>(), new Map<string, string[]>()];
  /** Aliases of a module as a whole, which has no name here. */
  const modules = new Set<NamedTag | undefined>();
  /** Arrays that are used as a whole, or with an index that is reckoned out. */
  const indexed = new Set<NamedTag | undefined>();
  for (const { text, program } of texts)
    for (const [, name, part] of text.matchAll(USE)) {
      if (!name) continue;
      const tag = tagOf(name, program);
      const use = ((tag?.alias ? targetOf(tag) : name) + part).toUpperCase();
      if (isModulePoint(use) && /^\.\D/.test(part)) modules.add(tag);
      const [base] = /^[\w:]*/.exec(use)!;
      if (!ELEMENT.test(use.slice(base.length))) indexed.add(tagOf(base, program));
      // Two programs may each have an alias of one name.
      const by = keyOf(tag ?? { program: 0, name: name.toUpperCase() });
      addTo(used, use, by);
      for (const whole of wholesOf(use)) addTo(partly, whole, by);
    }

  /** Nothing else reads or writes it, so that its own name can stay. */
  const isAlone = (tag: NamedTag, target: string) => {
    const others = [used.get(target), partly.get(target), ...wholesOf(target).map(whole => used.get(whole))];
    return others.flatMap(names => names ?? []).every(name => name === keyOf(tag));
  };
  const meant = new Map<NamedTag | undefined, string>();
  for (const tag of tags) {
    if (!tag.alias) continue;
    const target = targetOf(tag);
    const whole = tagOf(/^[\w:]*/.exec(target)![0], tag.program);
    if (whole?.holds || whole?.isRecordArray || modules.has(tag) || !isAlone(tag, target.toUpperCase()))
      meant.set(tag, target);
  }
  /** The aliases that inputs and outputs are called by, also where the program uses another one or none. */
  const pointNames = new Map<string, string>();
  const byName = groupBy(tags, ({ name }) => name);
  const aliases = tags.filter(tag => tag.alias && isModulePoint(targetOf(tag)) && !modules.has(tag));
  for (const [point, all] of groupBy(aliases, tag => targetOf(tag).toUpperCase())) {
    // Two programs can mean different things by one name.
    const clear = all.filter(({ name }) => byName.get(name)!.length === 1);
    const [own = clear[0]] = [
      ...clear.filter(tag => !meant.has(tag)),
      ...clear.filter(tag => tag.description),
    ];
    if (!own || wholesOf(point).some(whole => used.has(whole))) continue;
    meant.delete(own);
    pointNames.set(point, own.name);
  }
  const namedPoint = (use: string) => {
    const wholes = [use, use.replace(/\.\d+$/, ''), wordOfPoint(use)];
    const whole = wholes.find(one => pointNames.has(one.toUpperCase()));
    return whole ? pointNames.get(whole.toUpperCase()) + use.slice(whole.length) : use;
  };
  for (const { name, program } of tags) {
    const [, array] = /^(.+)_\d+$/.exec(name) ?? [];
    if (array) indexed.add(tagOf(array, program));
  }
  const isSplit = (tag?: NamedTag) => !!tag?.isRecordArray && !indexed.has(tag);
  return {
    inText: ({ text, program }) =>
      text
        .replace(USE, (use, name) => (name && meant.get(tagOf(name, program))) ?? use)
        .replace(POINTS_IN_TEXT, namedPoint)
        .replace(/(?<![\w.:])([a-z_]\w*)\[(\d+)\]/gi, (element, name, index) =>
          isSplit(tagOf(name, program)) ? `${name}_${index}` : element,
        ),
    isLeft: tag => !meant.has(tag),
    targetOf,
    partName: (tag, path) => (isSplit(tag) ? path.replace(ELEMENT, '_$1') : path),
  };
}
