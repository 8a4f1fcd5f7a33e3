// The user's own scripts: a list, an editor and what the last run said. Every change is stored at once.
import { html, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { live } from 'lit-html/directives/live.js';
import { readJson, writeStore } from '../../app/shell/store';
import { A } from '../../app/state';
import { icon, micon } from '../../ui/icon';
import { confirmWindow } from '../../ui/messages';
import { apiHooks } from '../hooks';
import { runScript, type ScriptResult } from '../runner';
import { SAMPLES, type Script } from '../samples';
import './window.css';

let scripts: Script[] = [];
let current: Script;
let output = '';

const panel = () => document.getElementById('scripts')!;

function load(): void {
  const stored = readJson('scripts');
  scripts = Array.isArray(stored) ? stored.filter(script => typeof script?.code === 'string') : [];
  if (!scripts.length) scripts = structuredClone(SAMPLES);
}

export function openScripts(): void {
  load();
  addEventListener('storage', followOtherWindow);
  panel().hidden = false;
  panel().className = 'float scripts';
  show(scripts[0]);
}

/** Or the next key pressed here would store the old list over the other window's work. */
function followOtherWindow({ key }: StorageEvent): void {
  if (key !== 'kelderon.scripts') return;
  const at = scripts.indexOf(current);
  load();
  current = scripts[at] ?? scripts[0];
  draw();
}

const store = () => writeStore('scripts', JSON.stringify(scripts));
const draw = () => render(template(), panel());

function show(script: Script): void {
  current = script;
  output = '';
  draw();
}

const edit = (key: keyof Script) => (event: Event) => {
  Object.assign(current, { [key]: (event.target as HTMLInputElement).value });
  store();
  draw();
};

function add(): void {
  scripts.push({ name: 'New Script', lang: 'python', code: 'import kelderon as kn\n\n' });
  store();
  show(scripts.at(-1)!);
  const text = panel().querySelector('textarea')!;
  text.focus();
  text.setSelectionRange(text.value.length, text.value.length);
}

async function remove(): Promise<void> {
  if (!(await confirmWindow('SCRIPTS AND ADD-INS', 'Delete this script?', 'Delete'))) return;
  scripts = scripts.filter(script => script !== current);
  store();
  show(scripts[0]);
}

function outcome({ log, error, result }: ScriptResult): string {
  const value = result == null ? [] : [`Result: ${JSON.stringify(result)}`];
  return [log.join('\n'), error === undefined ? 'Done.' : `ERROR: ${error}`, ...value].join('\n');
}

async function run(): Promise<void> {
  const { lang, code } = current;
  output =
    lang === 'python' ? 'Running (Python takes a few seconds to start the first time)…\n' : 'Running…\n';
  draw();
  output = outcome(await runScript(A, apiHooks(), lang, code));
  draw();
  panel().querySelector('output')!.scrollTop = 1e9;
}

function onKey(event: KeyboardEvent): void {
  // Unlike setting the text, this command leaves the box its own undo.
  if (event.key === 'Tab' && !event.shiftKey) document.execCommand('insertText', false, '    ');
  else if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) void run();
  else return;
  event.preventDefault();
}

const entry = (script: Script) => html`
  <button class="item" aria-selected=${script === current} @click=${() => show(script)}>
    ${icon(script.lang === 'python' ? 'python' : 'scripts')}<span>${script.name}</span>
  </button>`;

const editor = () => html`
  <div class="row">
    <label class="well"><input aria-label="Name" spellcheck="false" .value=${live(current.name)} @input=${edit('name')}></label>
    <label class="choice">
      <select aria-label="Language" @change=${edit('lang')}>
        <option value="python" .selected=${live(current.lang === 'python')}>Python</option>
        <option value="js" .selected=${live(current.lang !== 'python')}>JavaScript</option>
      </select>
      ${micon('down', 10)}
    </label>
    <button class="btn primary" title="Ctrl+Enter" @click=${run}>▶ Run</button>
    <button class="btn" ?disabled=${scripts.length < 2} @click=${remove}>Delete</button>
  </div>
  <textarea class="well scroll" aria-label="Script" spellcheck="false" wrap="off" .value=${live(current.code)}
    @input=${edit('code')} @keydown=${onKey}></textarea>
  <output class="scroll">${output}</output>`;

const template = () => html`
  <header class="dhead">
    ${icon('scripts')}<span class="caps grow">SCRIPTS AND ADD-INS</span>
    <button class="ibtn" title="Close" @click=${() => (panel().hidden = true)}>${micon('close', 12)}</button>
  </header>
  <nav class="scroll">${scripts.map(entry)}<button class="btn" @click=${add}>+ New script</button></nav>
  <section>${keyed(current, editor())}</section>`;
