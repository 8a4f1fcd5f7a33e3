// What a command file can ask for: the calls of the HTTP API, one or a batch.
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { patience } from '../api';
import type { RelayAnswer } from '../relay';
import { readTextIn } from '../filein';
import { writeOut } from '../fileout';
import { readme } from './readme';
import { speak } from './speak';
import type { Link, LinkAnswer, LinkCommand } from './types';

export const asCommand = (value: unknown): LinkCommand =>
  value && typeof value === 'object' && !Array.isArray(value) ? (value as LinkCommand) : {};

/** `base` names the files that the command writes. */
export async function runCommand(link: Link, command: LinkCommand, base: string): Promise<LinkAnswer> {
  const { commands, stopOnError } = command;
  if (!Array.isArray(commands)) return runCall(link, command, base);
  const results: LinkAnswer[] = [];
  for (const [i, call] of commands.entries()) {
    const answer = await runCall(link, asCommand(call), commands.length > 1 ? `${base}-${i + 1}` : base);
    results.push(answer);
    if (!answer.ok && stopOnError !== false) break;
  }
  return { ok: results.every(answer => answer.ok), results };
}

async function runCall(link: Link, command: LinkCommand, name: string): Promise<LinkAnswer> {
  const { endpoint, cmd, id: _, ...fields } = command;
  try {
    const kind = String(endpoint ?? cmd ?? '').replace(/^\//, '');
    if (Object.hasOwn(CALLS, kind)) return await CALLS[kind](link, fields, name);
    return failed(`Unknown endpoint "${kind}". Use run, state, screenshot, export, new, open or help.`);
  } catch (error) {
    return failed((error as Error).stack ?? String(error));
  }
}

type Call = (link: Link, fields: LinkCommand, name: string) => LinkAnswer | Promise<LinkAnswer>;

const failed = (error: string): LinkAnswer => ({ ok: false, error });
const answered = ({ result, error }: RelayAnswer): LinkAnswer =>
  error ? { ok: false, error, result: result ?? undefined } : { ok: true, result };
const relayed =
  (kind: string): Call =>
  async (link, fields) =>
    answered(await link.askRenderer(kind, fields, patience(fields.timeout)));

const CALLS: Record<string, Call> = {
  run: relayed('run'),
  state: relayed('state'),
  export: relayed('export'),
  new: relayed('new'),
  help: link => ({ ok: true, readme: readme(link) }),
  errors: (link, { n }) => ({
    ok: true,
    file: link.errorLog || null,
    entries: link.errors().slice(0, Number(n) || 20),
  }),
  async open(link, { path }) {
    let text: string;
    try {
      text = readTextIn(String(path), 'read');
    } catch (error) {
      return failed((error as Error).message);
    }
    return answered(await link.askRenderer('open', { path: resolve(String(path)), text }));
  },
  async screenshot(link, { view, out }, name) {
    const turned = view ? await link.askRenderer('view', { view }) : {};
    if (turned.error) return failed(turned.error);
    await sleep(400);
    const png = await link.capture();
    try {
      const file = out ? String(out) : join(link.dir, 'out', `${name}.png`);
      return { ok: true, saved: writeOut(file, png, link.home || link.dir) };
    } catch (error) {
      return failed((error as Error).message);
    }
  },
  speak: (link, fields, name) => speak(fields, name, join(link.dir, 'out', 'tts')),
};
