// Every operation as Markdown: the end of AUTOMATION.md.
import { NAMES } from '../engine/fasteners/names';
import { sizesFor } from '../engine/fasteners/sizes';
import { PROFILES } from '../engine/weldments';
import { SKETCH_METHODS } from './operations/sketch';
import { PARAMETERS } from './parameters';
import { pythonParameter } from './python-module';
import { camelCase } from './signature';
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

export function reference(): string {
  const sections = [...new Set(OPERATIONS.map(({ group }) => group))].map(title => {
    const rows = OPERATIONS.filter(({ group }) => group === title).map(entry);
    const methods = ['', 'A sketch has these methods. Each answers the sketch, so that calls chain.', ''];
    if (title === 'Sketches') rows.push(...methods, ...SKETCH_METHODS.map(entry));
    return `### ${title}\n\n${rows.join('\n')}`;
  });
  const meanings = Object.entries(PARAMETERS).map(([name, text]) => `| \`${name}\` | ${text} |`);
  return `${[...sections, sizes(), ['### What the parameters take\n\n| | |\n|---|---|', ...meanings].join('\n')].join('\n\n')}\n`;
}
