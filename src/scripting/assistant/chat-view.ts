// The messages of a chat, and what an empty one offers.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon, micon } from '../../ui/icon';
import { toast } from '../../ui/messages';
import { type Conversation, OLLAMA_SITE, type Place } from './conversation';
import { blocksOf, type CodeBlock, type Inline, isPython } from './markdown';
import type { Message } from './store';

/**
 * Each text is both the label of a button and the message it sends. A new Place does not compile
 * until it has its list here.
 */
const SUGGEST: Record<Place, string[]> = {
  home: [
    'What can you do for me in Home?',
    'How do I change my default design type?',
    "What's the difference between a project and a hub?",
  ],
  design: [
    'What can you do for me in the Design workspace?',
    'Help me create a basic sketch',
    'Create a parametric model',
  ],
  sketch: ['How do I add a dimension?', 'How do I make a line construction?', 'How do I finish the sketch?'],
  other: [
    'What can you do for me here?',
    'How do I get back to the Design workspace?',
    'What are the most useful shortcuts?',
  ],
};

export function greeting(name: string, hour = new Date().getHours()): string {
  // Night is tested first because it spans midnight; the later tests then need only an upper
  // limit. 4 gives night, 5 morning, 12 afternoon, 17 evening and 21 night again.
  const part = hour < 5 || hour >= 21 ? 'night' : hour < 12 ? 'morning' : hour < 17 ? 'afternoon' : 'evening';
  // Only the first word of the name is used. An empty name leaves a blank at the end, which the
  // outer trim removes: "Good morning!".
  return `${`Good ${part} ${name.trim().split(/\s+/)[0]}`.trim()}!`;
}

/**
 * The status is null until the host has first answered, so the notice about the connection is held
 * back till then instead of flashing up.
 */
export const welcome = (talk: Conversation, place: Place, name: string) => html`
  <h2>${greeting(name)}</h2>
  <p class="dim">Let's get to work in Kelderon. We can answer questions, build parts and fix designs together.</p>
  <div class="offer">
    ${icon('scripts', 40)}
    <h3>${place === 'home' ? 'Discover smarter ways to work in Kelderon' : 'Automate repetitive tasks'}</h3>
    <p class="dim">Describe a part in plain words, like <i>"a 60 × 40 mm plate, 5 mm thick, with an M4 hole in each
      corner"</i>, and the Assistant builds it in your design. Ctrl+Z undoes it.</p>
  </div>
  ${talk.status && !talk.connected ? notConnected : nothing}
  <p class="faint">Or jump straight in:</p>
  ${SUGGEST[place].map(
    text =>
      html`<button class="btn wide" @click=${() => talk.send(text)}>${micon('chevron', 12)}${text}</button>`,
  )}`;

const notConnected = html`
  <div class="message warn">${micon('warn', 14)}<p><b>The Assistant isn't connected.</b> It uses an AI that runs on
    your own PC, so nothing you type leaves it. Install Ollama (free, ${OLLAMA_SITE}), start it, then open this
    panel again.</p></div>`;

/**
 * What is hidden stays in the chat because the model is sent it with later requests; it is only
 * left out of the view.
 */
export function bubble(talk: Conversation, message: Message): TemplateResult | typeof nothing {
  if (message.role === 'error') return html`<p class="outcome failed" role="alert">${message.content}</p>`;
  if (message.role === 'run') {
    // Whether the button appears is asked anew at each drawing, so it goes as soon as the run has
    // been taken back.
    const undo = html` <button class="link" @click=${() => talk.undoRun(message)}>Undo</button>`;
    const text = `${message.ok ? '✓' : '⚠'} ${message.text}`;
    return html`<p class="outcome ${message.ok ? '' : 'failed'}">${text}${talk.offersUndo(message) ? undo : nothing}</p>`;
  }
  if (message.hidden) return nothing;
  if (message.role === 'user') return html`<p class="asked">${message.content}</p>`;
  // While nothing but thinking has come, a line says so. The blinking mark is for pending replies
  // without thinking, and a finished reply without text shows "…".
  const { content, pending, thinking } = message;
  return html`<div class="reply">
    ${thinking && !content ? html`<p class="faint">Thinking…</p>` : nothing}
    ${md(content || (pending ? '' : '…'), talk)}
    ${pending && !thinking ? html`<span class="blink"></span>` : nothing}
  </div>`;
}

/**
 * Bold text may hold code or more bold, hence the recursion. lit-html inserts strings as text, so
 * tags in a reply show as written.
 */
const spans = (parts: Inline[]): unknown[] =>
  parts.map(part => {
    if (typeof part === 'string') return part;
    return 'code' in part ? html`<code>${part.code}</code>` : html`<b>${spans(part.bold)}</b>`;
  });

/**
 * The whole text is split again at each drawing, since a reply grows with every chunk and its last
 * block may still be open.
 */
const md = (text: string, talk: Conversation) =>
  blocksOf(text).map(block => {
    if (block.kind === 'code') return listing(block, talk);
    if (block.kind === 'paragraph') return html`<p>${spans(block.text)}</p>`;
    const items = block.items.map(item => html`<li>${spans(item)}</li>`);
    return block.kind === 'numbers' ? html`<ol start=${block.start}>${items}</ol>` : html`<ul>${items}</ul>`;
  });

/**
 * Python alone can be run. The button is off while a turn is under way, when runBlock() would
 * return without doing anything.
 */
function listing(block: CodeBlock, talk: Conversation) {
  const run = html`<button class="ibtn" ?disabled=${talk.busy} @click=${() => talk.runBlock(block.code)}>Run in Kelderon</button>`;
  return html`<figure>
    <figcaption>
      <span class="grow faint">${block.lang || 'code'}</span>
      ${isPython(block) ? run : nothing}
      <button class="ibtn" @click=${() => copy(block.code)}>Copy</button>
    </figcaption>
    <pre class="scroll">${block.code}</pre>
  </figure>`;
}

/**
 * Where the browser offers no clipboard, the whole chain is skipped. A refused write ends in the
 * second callback, so it raises no unhandled rejection and no "Copied" appears.
 */
const copy = (text: string) =>
  navigator.clipboard?.writeText(text).then(
    () => toast('Copied'),
    () => undefined,
  );
