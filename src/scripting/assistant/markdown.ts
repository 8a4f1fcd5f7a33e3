// The little Markdown that replies use, read into plain records. Nothing of a reply ever becomes markup.

export type Inline = string | { code: string } | { bold: Inline[] };
export interface CodeBlock {
  kind: 'code';
  lang: string;
  code: string;
  /** It begins on a line of its own and its closing fence has come. */
  whole: boolean;
}
export type Block =
  | CodeBlock
  | { kind: 'paragraph'; text: Inline[] }
  | { kind: 'bullets' | 'numbers'; start: number; items: Inline[][] };

/** A block that is still streaming runs to the end of the text. */
const FENCED = /```(\w*)([ \t]*\r?\n)?([\s\S]*?)(```|$)/g;

export function blocksOf(text: string): Block[] {
  const blocks: Block[] = [];
  let from = 0;
  for (const { 0: all, 1: lang, 2: lineBreak, 3: code, 4: fence, index } of text.matchAll(FENCED)) {
    blocks.push(...prose(text.slice(from, index)));
    blocks.push({ kind: 'code', lang, code: code.replace(/\r?\n$/, ''), whole: !!lineBreak && !!fence });
    from = index + all.length;
  }
  return [...blocks, ...prose(text.slice(from))];
}

function prose(text: string): Block[] {
  const blocks: Block[] = [];
  let list: Extract<Block, { items: unknown }> | null = null;
  for (const line of text
    .trim()
    .split('\n')
    .map(line => line.trimEnd())) {
    const [, number, item] = /^\s*(?:[-*]|(\d+)[.)])\s+(.*)/.exec(line) ?? [];
    if (item !== undefined) {
      const kind = number ? 'numbers' : 'bullets';
      if (!list || list.kind !== kind) blocks.push((list = { kind, start: Number(number ?? 1), items: [] }));
      list.items.push(inline(item));
      continue;
    }
    list = null;
    const heading = /^#{1,4}\s+(.*)/.exec(line)?.[1];
    if (line) blocks.push({ kind: 'paragraph', text: heading ? [{ bold: inline(heading) }] : inline(line) });
  }
  return blocks;
}

/** Split at both kinds of mark, a text falls into threes: plain, code, bold. */
const inline = (text: string): Inline[] =>
  text.split(/`([^`]+)`|\*\*(.+?)\*\*/).flatMap((part, i): Inline[] => {
    if (!part) return [];
    return [i % 3 === 0 ? part : i % 3 === 1 ? { code: part } : { bold: inline(part) }];
  });

export const isPython = ({ lang }: CodeBlock): boolean => /^(py|python)?$/i.test(lang);

/** The reply's first Python block, when it uses the module. */
export function firstPython(text: string): string | null {
  const block = blocksOf(text).find((b): b is CodeBlock => b.kind === 'code' && b.whole && isPython(b));
  return block && /\bkn\.|import kelderon/.test(block.code) ? block.code : null;
}
