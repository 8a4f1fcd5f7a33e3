// Every operation as Markdown: the end of AUTOMATION.md.
import { NAMES } from '../engine/fasteners/names';
import { sizesFor } from '../engine/fasteners/sizes';
import { PROFILES } from '../engine/weldments';
import { isOwn, kindOf } from './arguments/arguments';
import { SKETCH_METHODS } from './operations/sketch';
import { pythonParameter } from './python/python-module';
import { camelCase } from './arguments/signature';
import { OPERATIONS, type Operation } from './table';

type Described = Pick<Operation, 'signature' | 'doc' | 'js' | 'waits' | 'jsOnly' | 'python'>;

function entry({
  signature: { name, args, options, open },
  doc,
  js,
  waits,
  jsOnly,
  python,
}: Described): string {
  const more = [...options.map(pythonParameter), ...(open ? ['…'] : [])];
  const list = [args.map(pythonParameter).join(', '), more.length ? `/ ${more.join(', ')}` : ''];
  const call = `${waits ? 'await ' : ''}${jsOnly ? js : name}(${list.filter(Boolean).join(' ')})`;
  const inJavaScript = [
    ...(js === camelCase(name) ? [] : [`\`${js}\``]),
    ...options
      .filter(option => option.key !== camelCase(option.name))
      .map(option => `\`${option.key}\`${option.key === option.name ? '' : ` for \`${option.name}\``}`),
  ];
  const note = inJavaScript.length ? ` In JavaScript: ${inJavaScript.join(', ')}.` : '';
  return `- \`${call}\`  \n  ${doc}${jsOnly ? ' JavaScript only.' : python ? ' Python only.' : note}`;
}

/** The sizes that bars and standard parts come in. */
function sizes(): string {
  const bars = Object.entries(PROFILES).map(
    ([kind, { sizes: all }]) => [kind, all.map(([size]) => size)] as const,
  );
  const parts = [...NAMES.keys()].map(type => [type, sizesFor(type)] as const);
  const table = (title: string, rows: readonly (readonly [string, string[]])[]) =>
    [
      `| ${title} | sizes |`,
      '|---|---|',
      ...rows.map(([name, all]) => `| \`${name}\` | ${all.join(', ')} |`),
    ].join('\n');
  return `### Sizes\n\n${table('`structural_member`, `profile`', bars)}\n\n${table('`insert_part`, `type`', parts)}`;
}

/** What the parameters take, those that take the same together. */
function parameters(): string {
  const rows = new Map<string, Set<string>>();
  const own = new Map<string, Set<string>>();
  const methods = SKETCH_METHODS.map(method => ({ ...method, js: `s.${method.js}` }));
  for (const { js, signature } of [...OPERATIONS, ...methods])
    for (const { name, key } of [...signature.args, ...signature.options]) {
      const { says } = kindOf(js, key)!;
      const [table, entry] = isOwn(js, key)
        ? [own, `\`${name}\` of \`${signature.name}\``]
        : [rows, `\`${name}\``];
      table.set(says, (table.get(says) ?? new Set()).add(entry));
    }
  const lines = [...rows, ...own].map(([says, names]) => `| ${[...names].join(', ')} | ${says} |`);
  return ['### What the parameters take\n\n| | |\n|---|---|', ...lines].join('\n');
}

export function reference(): string {
  const sections = [...new Set(OPERATIONS.map(({ group }) => group))].map(title => {
    const rows = OPERATIONS.filter(({ group }) => group === title).map(entry);
    const methods = ['', 'A sketch has these methods. Each answers the sketch, so that calls chain.', ''];
    if (title === 'Sketches') rows.push(...methods, ...SKETCH_METHODS.map(entry));
    return `### ${title}\n\n${rows.join('\n')}`;
  });
  return `${[...sections, sizes(), parameters()].join('\n\n')}\n`;
}
