// Narration: hands lines of text to the voice engine of Pellatorn Studio, a program of its own.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, existsSync, openSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { makeDir } from '../fileout';
import { BASE, ROOT } from '../place';
import type { LinkAnswer, LinkCommand } from './types';
import { cleanName } from './names';

const NARRATOR =
  'A calm, warm, friendly male narrator with clear diction, mid-range pitch and an upbeat teaching tone, speaking at a steady, relaxed pace.';

/** Each job gets a folder of its own in `jobs`. */
export async function speak(command: LinkCommand, name: string, jobs: string): Promise<LinkAnswer> {
  const studio = resolve(process.env.KELDERON_STUDIO || join(homedir(), 'Pellatorn Studio'));
  const python = join(studio, '.studio', 'voice-venv', 'Scripts', 'python.exe');
  const script = [ROOT, BASE].map(folder => resolve(folder, 'tools', 'voice_job.py')).find(existsSync);
  const { lines, seed } = command;
  if (!existsSync(python))
    return { ok: false, error: `Pellatorn Studio voice environment not found at ${python}` };
  if (!script) return { ok: false, error: 'tools\\voice_job.py is missing from this Kelderon copy' };
  if (!Array.isArray(lines) || !lines.length || lines.length > 400)
    return { ok: false, error: 'Send 1-400 text lines in "lines"' };

  const dir = makeDir(resolve(jobs, cleanName(command.name, name)));
  const job = {
    outDir: dir,
    studioVoiceDir: join(studio, 'voice'),
    modelsRoot: join(homedir(), '.pellatorn-studio', 'voice-models'),
    description: String(command.description || NARRATOR).slice(0, 600),
    seed: Number.isFinite(Number(seed ?? 7)) ? Number(seed ?? 7) : 7,
    language: 'English',
    lines: lines.map(String),
    refName: cleanName(command.voice, 'narrator', /[^\w-]+/g),
    redesign: !!command.redesign,
  };
  writeFileSync(join(dir, 'job.json'), JSON.stringify(job, null, 1));
  // The result of an earlier job in this folder must not pass for this one's.
  rmSync(join(dir, 'result.json'), { force: true });

  const errors = openSync(join(dir, 'stderr.log'), 'w');
  try {
    const tool = spawn(python, ['-I', script, join(dir, 'job.json')], {
      cwd: dir,
      stdio: ['ignore', 'ignore', errors],
      windowsHide: true,
      timeout: Math.min(3_600_000, Math.ceil(Math.max(0, Number(command.timeout))) || 1_800_000),
      killSignal: 'SIGKILL',
    });
    const [exit] = await once(tool, 'exit');
    const result = resultIn(dir);
    if (exit === 0 && result.ok !== false) return { ...result, ok: true, dir, exit };
    const error = tool.killed ? 'The narration took too long' : 'The narration failed; stderr.log says why';
    return { error, ...result, ok: false, dir, exit };
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  } finally {
    closeSync(errors);
  }
}

function resultIn(dir: string): Partial<LinkAnswer> {
  try {
    return { ...JSON.parse(readFileSync(join(dir, 'result.json'), 'utf8')) };
  } catch {
    return {}; // the tool did not get as far as that
  }
}
