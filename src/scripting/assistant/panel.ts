// The assistant's panel, docked at the right of the view or of the home screen. Drawing again changes
// only what differs, so what the user is typing stays while a reply streams.
import { html, nothing, render } from 'lit-html';
import { micon } from '../../ui/icon';
import './assistant.css';
import { bubble, welcome } from './chat-view';
import { type AssistantContext, Conversation } from './conversation';
import { historyView, settingsView, statusLine } from './other-views';
import type { AssistantChat } from './store';

type View = 'chat' | 'hist' | 'set';
const TABS: [view: View, title: string, glyph: string][] = [
  ['chat', 'Chat', 'comment'],
  ['hist', 'History', 'clock'],
  ['set', 'Settings', 'gear'],
];
/** Who has scrolled further up than this many pixels is reading, and is left there. */
const AT_END = 40;

export class AssistantPanel {
  private readonly talk: Conversation;
  private readonly element = document.createElement('aside');
  private readonly viewport = document.getElementById('view')!;
  private view: View = 'chat';
  private frame = 0;
  /** How many messages were drawn last. */
  private drawn = 0;

  constructor(private readonly context: AssistantContext & { user(): string }) {
    this.talk = new Conversation(context, () => {
      this.frame ||= requestAnimationFrame(() => this.draw());
    });
    Object.assign(this.element, { id: 'assistantPanel', className: 'assistant', hidden: true });
    document.body.append(this.element);
    new ResizeObserver(() => this.place()).observe(this.viewport);
  }

  isOpen(): boolean {
    return !this.element.hidden;
  }

  toggle(on = !this.isOpen()): void {
    this.element.hidden = !on;
    document.getElementById('assistant')?.setAttribute('aria-pressed', String(on));
    this.refresh();
    if (!on) return;
    this.box?.focus();
    void this.talk.refreshStatus();
  }

  /** The window has gone to another place: the home screen, a workspace or a sketch. */
  refresh(): void {
    document.body.classList.toggle('with-assistant', this.isOpen());
    this.place();
    this.draw();
  }

  ask(text: string): Promise<void> {
    this.view = 'chat';
    this.toggle(true);
    return this.talk.send(text);
  }

  private get box(): HTMLTextAreaElement | null {
    return this.element.querySelector('textarea');
  }

  private place(): void {
    if (!this.isOpen()) return;
    const { top, bottom, height } = this.viewport.getBoundingClientRect();
    const beside = this.context.where() !== 'home' && height > 0;
    this.element.style.top = beside ? `${top}px` : '';
    this.element.style.bottom = beside ? `${Math.max(0, innerHeight - bottom)}px` : '';
  }

  private show(view: View): void {
    this.view = view;
    this.drawn = 0;
    this.draw();
    this.box?.focus();
  }

  private openChat(chat?: AssistantChat): void {
    this.talk.open(chat);
    this.show('chat');
  }

  private draw(): void {
    cancelAnimationFrame(this.frame);
    this.frame = 0;
    if (!this.isOpen()) return;
    const before = this.element.querySelector('.talk');
    const reading = !!before && before.scrollHeight - before.scrollTop - before.clientHeight > AT_END;
    render(this.template(), this.element);
    const count = this.view === 'chat' ? this.talk.chat.messages.length : 0;
    if (count && (!reading || count !== this.drawn)) this.element.querySelector('.talk')!.scrollTop = 1e9;
    this.drawn = count;
  }

  private template() {
    const close = () => this.toggle(false);
    const tab = ([view, title, glyph]: (typeof TABS)[number]) => html`
      <button class="ibtn" title=${title} aria-pressed=${view === this.view} @click=${() => this.show(view)}>${micon(glyph)}</button>`;
    return html`
      <header class="dhead">
        ${micon('assistant')}<span class="caps grow">KELDERON ASSISTANT</span>
        <button class="ibtn" title="Close" @click=${close}>${micon('close', 12)}</button>
      </header>
      <nav>
        ${TABS.map(tab)}
        <button class="ibtn end" title="New chat" @click=${() => this.openChat()}>${micon('plus')}</button>
      </nav>
      <div class="talk scroll">${this.body()}</div>
      ${this.input()}
      <footer class="dfoot"><button class="btn end" @click=${close}>Close</button></footer>`;
  }

  private body() {
    const { talk, context, view } = this;
    if (view === 'set') return settingsView(talk);
    if (view === 'hist')
      return historyView(
        chat => this.openChat(chat),
        () => this.draw(),
      );
    const { messages } = talk.chat;
    if (!messages.length) return welcome(talk, context.where(), context.user());
    const working = talk.busy && !messages.some(m => m.role === 'assistant' && m.pending);
    return html`${messages.map(m => bubble(talk, m))}${working ? html`<p class="faint">Working…</p>` : nothing}`;
  }

  private input() {
    const { talk } = this;
    const send = () => {
      if (talk.busy) return;
      void talk.send(this.box!.value);
      this.box!.value = '';
      this.box!.focus();
    };
    const onKey = (event: KeyboardEvent) => {
      event.stopPropagation();
      if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
      event.preventDefault();
      send();
    };
    return html`
      <div class="compose" ?hidden=${this.view !== 'chat'}>
        <div class="well">
          <textarea rows="2" placeholder="Ask Kelderon Assistant" @keydown=${onKey}></textarea>
          <div>
            ${statusLine(talk)}
            <button class="btn primary end" title=${talk.busy ? 'Stop' : 'Send'} @click=${talk.busy ? () => talk.stop() : send}>
              ${micon(talk.busy ? 'stop' : 'send', 14)}
            </button>
          </div>
        </div>
        <small class="faint">AI-generated responses may be incomplete or inaccurate. Review results before use.</small>
      </div>`;
  }
}
