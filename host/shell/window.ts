// One window and its page: what the page says, what happens to it, and what the host does with it.
import { EventEmitter } from 'node:events';
import { setTimeout as setTimeoutAsync } from 'node:timers/promises';
import type { Chromium, Session } from './devtools';
import { pack, unpack } from './packing';
import { installBridge } from './page-half';
import { type FileServer, ORIGIN } from './server';
import { openAddress } from './system';

export interface WindowEvents {
  /** A page starts to load, also on a reload. */
  loading: [];
  /** What was loading was given up; the page from before is still there. */
  stayed: [];
  loaded: [];
  failed: [reason: string, address: string];
  crashed: [reason: string, code: number];
  frozen: [];
  responsive: [];
  console: [level: 'debug' | 'info' | 'warn' | 'error', text: string, source: string, line: number];
  resized: [];
  /** The user tried to close it, and its page has unsaved work. */
  closeWanted: [];
  /** After work was broken off: whether the page has put itself in order. */
  afterStop: [inOrder: boolean];
  /** Its page hung for good, and is being loaded anew. */
  startedOver: [];
  closed: [];
}
export type Rect = { left?: number; top?: number; width: number; height: number };
/** Answers what the page of a window asks or tells. */
export type Receiver = (channel: string, message: any, from: ShellWindow) => unknown;
export interface PageOptions {
  /** The operations of the bridge, and what else the page finds beside them. */
  table: Parameters<typeof installBridge>[0]['table'];
  values: Record<string, unknown>;
  receive: Receiver;
}

/** JSON over the pipe is slow; from this size on the file server is faster. */
const LIMIT = 1_000_000;
const PING_MS = 500;
const FROZEN_TICKS = 10_000 / PING_MS;
/** Not about:blank: that would open an ordinary window with tabs. */
export const BLANK = 'data:text/html,<title>Kelderon</title><body style="background:%232e323f">';
const BACKGROUND = { r: 0x2e, g: 0x32, b: 0x3f, a: 1 };

export class ShellWindow extends EventEmitter<WindowEvents> {
  closed = false;
  frozen = false;
  /** As the page last showed it. */
  theme = 'dark';
  private silentTicks = 0;
  /** A page that has crashed, or waits for a box of the browser, is silent without being frozen. */
  private excused = false;
  /** The page's own global scope: messages from frames inside it are not answered. */
  private scope = 0;

  constructor(
    readonly id: string,
    private readonly windowId: number,
    private readonly chromium: Chromium,
    readonly page: Session,
    private readonly files: FileServer,
  ) {
    super();
  }

  /** Prepares the blank page of a new window. `load` comes next. */
  async prepare({ table, values, receive }: PageOptions) {
    const { page } = this;
    const half = JSON.stringify({ table, values, limit: LIMIT });
    const source = `(${installBridge})(${half}, { pack: ${pack}, unpack: ${unpack} })`;
    this.followPage();
    page.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name === 'kelderonSend' && executionContextId === this.scope)
        void this.answer(JSON.parse(payload), receive);
    });
    await Promise.all([
      page.send('Emulation.setDefaultBackgroundColorOverride', { color: BACKGROUND }),
      page.send('Page.enable'),
      page.send('Runtime.enable'),
      page.send('Log.enable'),
      page.send('Runtime.addBinding', { name: 'kelderonSend' }),
      page.send('Page.addScriptToEvaluateOnNewDocument', { source }),
      page.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
    ]);
  }

  async load(address = '/', tries = 5): Promise<void> {
    const { errorText } = await this.page.send('Page.navigate', { url: ORIGIN + address });
    // The page before, which hung, may break it off as it goes.
    if (errorText === 'net::ERR_ABORTED' && tries) return this.load(address, tries - 1);
    if (errorText) this.emit('failed', errorText, ORIGIN + address);
  }

  private followPage() {
    const { page, id } = this;
    let arrived = true;
    page.on('Page.frameStartedLoading', ({ frameId }) => {
      if (frameId !== id) return;
      arrived = false;
      this.emit('loading');
    });
    page.on('Runtime.executionContextCreated', ({ context }) => {
      if (!context.auxData?.isDefault || context.auxData.frameId !== id) return;
      this.scope = context.origin === ORIGIN ? context.id : 0;
      arrived = true;
    });
    page.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === id && !arrived) this.emit('stayed');
    });
    page.on('Page.loadEventFired', () => this.scope && this.emit('loaded'));
    page.on('Fetch.requestPaused', ({ requestId, request, frameId }) => {
      if (new URL(request.url).origin === ORIGIN)
        return void this.tell('Fetch.continueRequest', { requestId });
      void this.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      if (frameId === id) openAddress(request.url);
    });
    this.followBoxes();
    this.followConsole();
  }

  private followBoxes() {
    const { page, id } = this;
    let navigating = false;
    const excuse = (excused: boolean) => {
      this.excused = excused;
    };
    page.on('Page.frameStartedNavigating', ({ frameId }) => {
      navigating ||= frameId === id;
    });
    page.on('Page.frameStoppedLoading', ({ frameId }) => {
      navigating &&= frameId !== id;
    });
    page.on('Page.javascriptDialogOpening', async ({ type, hasBrowserHandler }) => {
      excuse(true);
      if (type === 'beforeunload' && !navigating) {
        await this.tell('Page.handleJavaScriptDialog', { accept: false });
        this.emit('closeWanted');
      }
      // Without a screen nobody could answer the browser's own questions, and the page would stand still.
      else if (!hasBrowserHandler) void this.tell('Page.handleJavaScriptDialog', { accept: true });
    });
    page.on('Page.javascriptDialogClosed', () => excuse(false));
    this.on('crashed', () => excuse(true));
    this.on('loaded', () => {
      excuse(false);
      // A page that nobody has clicked may not hold up its closing, though a script may have changed its design.
      void this.tell('Runtime.evaluate', { expression: '0', userGesture: true });
    });
  }

  private followConsole() {
    const { page } = this;
    const levels: Record<string, WindowEvents['console'][0]> = {
      error: 'error',
      assert: 'error',
      warning: 'warn',
      debug: 'debug',
    };
    page.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
      const text = args.map(arg => String(arg.value ?? arg.description ?? arg.type)).join(' ');
      const at = stackTrace?.callFrames[0];
      this.emit('console', levels[type] ?? 'info', text, at?.url ?? '', (at?.lineNumber ?? -1) + 1);
      // Objects in the console would be kept for a viewer that is never opened.
      if (args.some(arg => arg.objectId))
        void this.tell('Runtime.releaseObjectGroup', { objectGroup: 'console' });
    });
    page.on('Runtime.exceptionThrown', ({ exceptionDetails: e }) => {
      const text = `${e.text} ${e.exception?.description ?? e.exception?.value ?? ''}`.trim();
      this.emit('console', 'error', text, e.url ?? '', e.lineNumber + 1);
    });
    page.on('Log.entryAdded', ({ entry }) => {
      const level = levels[entry.level] ?? 'info';
      this.emit('console', level, entry.text, entry.url ?? '', (entry.lineNumber ?? -1) + 1);
    });
  }

  /** A command whose failure means only that the page has gone meanwhile. */
  private tell: Session['send'] = (command, ...params) =>
    this.page.send(command, ...params).catch(() => undefined as any);

  private async answer({ id, channel, message, address }: any, receive: Receiver) {
    try {
      if (channel === 'resized') return void this.emit('resized');
      if (channel === 'address') return void this.post({ id, message: this.files.take() });
      if (address) message = unpack(this.files.taken(address));
      void this.post({ id, message: await receive(channel, message, this) });
    } catch (error) {
      void this.post({ id, error: (error as Error).message });
    }
  }

  /** Hands a message to the listeners of the page. */
  push(channel: string, message: unknown): Promise<unknown> {
    return this.post({ channel, message });
  }

  /** Settles once the page has heard it. */
  private async post(reply: { id?: number; channel?: string; message?: unknown; error?: string }) {
    if (reply.id === undefined && !reply.channel) return;
    const { text, bytes } = pack(reply.message);
    if (bytes.length || text.length > LIMIT) {
      const body = Buffer.concat([Buffer.from(text), Buffer.of(0), ...bytes]);
      reply = { ...reply, message: undefined, address: this.files.give(body) } as typeof reply;
    }
    await this.tell('Runtime.callFunctionOn', {
      functionDeclaration: 'function (reply) { kelderonReceive(reply) }',
      executionContextId: this.scope,
      arguments: [{ value: reply }],
    });
  }

  /** Asks the page from time to time whether it still answers. Ticks are counted, since a clock runs on in sleep. */
  watch() {
    let asking = false;
    const timer = setInterval(async () => {
      if (this.closed) return clearInterval(timer);
      if (asking) {
        if (this.excused || ++this.silentTicks !== FROZEN_TICKS) return;
        this.frozen = true;
        return void this.emit('frozen');
      }
      asking = true;
      const answer = await this.tell('Runtime.evaluate', {
        expression: 'document.documentElement.dataset.theme',
      });
      this.theme = answer?.result.value ?? this.theme;
      asking = false;
      this.silentTicks = 0;
      const { frozen } = this;
      this.frozen = false;
      if (frozen) this.emit('responsive');
    }, PING_MS);
    timer.unref();
  }

  /** For how long the page has not answered. */
  get silentMs(): number {
    return this.silentTicks * PING_MS;
  }

  /** A page that stays silent counts as frozen once more, after the same time. */
  waitAgain() {
    this.silentTicks = 0;
  }

  /** Ends the code that the page is running, the kernel's included, and then tells the page: false when it was running none. */
  async breakOff(tellPage: (brokenOff: boolean) => Promise<unknown>): Promise<boolean> {
    const answered = this.tell('Runtime.evaluate', { expression: '0' }).then(() => true);
    const brokenOff = this.frozen || !(await Promise.race([answered, setTimeoutAsync(PING_MS, false)]));
    if (brokenOff) void this.endCode();
    const told = tellPage(brokenOff).then(() => true);
    // What had waited for its turn may come first and hang too, such as the rebuild of all that a script has made.
    for (let patience = PING_MS; brokenOff && patience < 5_000; patience *= 2) {
      if (await Promise.race([told, setTimeoutAsync(patience, false)])) break;
      void this.tell('Runtime.terminateExecution');
    }
    return brokenOff;
  }

  private async endCode(): Promise<void> {
    // Should the page have just finished, the end falls on the next code that it runs: let that be ours.
    await Promise.all([
      this.tell('Runtime.terminateExecution'),
      this.tell('Runtime.evaluate', { expression: '0' }),
    ]);
  }

  /**
   * Ends all code of the page for good, which may hang in every frame, and asks it for one last thing. Undefined when it
   * hangs outside its code, as in the graphics, and can only be thrown away. `loadAnew` comes next.
   */
  async seize(expression: string): Promise<any> {
    // From here on the page runs nothing but what it is asked.
    await this.tell('Emulation.setScriptExecutionDisabled', { value: true });
    for (let patience = PING_MS; patience < 10_000; patience *= 2) {
      void this.endCode();
      const asked = this.tell('Runtime.evaluate', { expression, returnByValue: true });
      const answer = await Promise.race([asked, setTimeoutAsync(patience)]);
      if (answer && !answer.exceptionDetails) return answer.result.value;
    }
    const gone = new Promise(resolve => this.once('crashed', resolve));
    void this.tell('Page.crash');
    await Promise.race([gone, setTimeoutAsync(PING_MS)]);
  }

  async loadAnew(): Promise<void> {
    this.emit('startedOver');
    // A page that began while code is held back would never run its own.
    await this.tell('Page.navigate', { url: BLANK });
    await this.tell('Emulation.setScriptExecutionDisabled', { value: false });
    await this.load();
  }

  async bounds() {
    return (await this.chromium.send('Browser.getWindowBounds', { windowId: this.windowId })).bounds;
  }

  async setBounds(bounds: Rect | { windowState: 'normal' | 'minimized' | 'maximized' }) {
    await this.chromium.send('Browser.setWindowBounds', { windowId: this.windowId, bounds });
  }

  /** The page's own room, in points, and how far its text is zoomed. */
  async content() {
    const { cssLayoutViewport, cssVisualViewport } = await this.page.send('Page.getLayoutMetrics');
    const zoom = cssVisualViewport.zoom ?? 1;
    return {
      w: Math.round(cssLayoutViewport.clientWidth * zoom),
      h: Math.round(cssLayoutViewport.clientHeight * zoom),
      zoom,
    };
  }

  /** The display that the window lies on: width of its free area in points, and its scale. */
  async display() {
    const expression = '({ width: screen.availWidth, ratio: devicePixelRatio })';
    const { result } = await this.page.send('Runtime.evaluate', { expression, returnByValue: true });
    const { zoom } = await this.content();
    return { width: result.value.width as number, scale: (result.value.ratio as number) / zoom };
  }

  /** The page as it looks now, as a PNG. */
  async capture(): Promise<Buffer> {
    const { page } = this;
    const { result } = await page.send('Runtime.evaluate', { expression: 'document.hidden' });
    // A minimised window is drawn only while somebody watches. Showing it would take the user's focus.
    if (result.value) await page.send('Page.startScreencast', { format: 'jpeg', quality: 1 });
    try {
      const { data } = await page.send('Page.captureScreenshot', { format: 'png' });
      return Buffer.from(data, 'base64');
    } finally {
      if (result.value) void this.tell('Page.stopScreencast');
    }
  }

  /** Whether the page would ask about unsaved work if it were closed now. */
  async objectsToClosing(): Promise<boolean> {
    const expression = "!dispatchEvent(new Event('beforeunload', { cancelable: true }))";
    return (await this.tell('Runtime.evaluate', { expression }))?.result.value === true;
  }

  /** The page may ask about unsaved work, and the window then stays if the user wants it to. */
  async close() {
    if (!this.closed) await this.page.send('Page.close');
  }
}
