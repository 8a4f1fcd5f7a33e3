// A question in a small window of its own, for when the design's window cannot draw one. It shares no
// process with that window.
import font from '@fontsource/ibm-plex-sans/files/ibm-plex-sans-latin-400-normal.woff2?inline';
import components from '../../src/ui/look/components.css?raw';
import containers from '../../src/ui/look/containers.css?raw';
import tokens from '../../src/ui/look/tokens.css?raw';
import type { Chromium } from './devtools';
import type { Rect } from './window';

export interface Question {
  title: string;
  text: string;
  /** The first is what Enter presses. */
  captions: string[];
  theme: string;
  /** The window that it is about. */
  over: Partial<Rect>;
}

export interface OpenQuestion {
  /** The caption that was pressed; null when the window went in another way. */
  answer: Promise<string | null>;
  withdraw(): void;
}

const [WIDTH, HEIGHT] = [480, 180];
const STYLE = `@font-face { font-family: "IBM Plex Sans"; src: url(${font}); } ${tokens} ${components} ${containers}
  body { display: flex; flex-direction: column; height: 100vh; background: var(--panel); }
  .mbody { flex: 1; }`;

/** Runs in the question's page from its source text. */
function draw({ title, text, captions, theme }: Question, style: string): Promise<string | null> {
  const add = (to: Element, tag: string, className: string, textContent = '') =>
    to.appendChild(Object.assign(document.createElement(tag), { className, textContent }));
  document.documentElement.dataset.theme = theme;
  document.body.removeAttribute('style');
  add(document.head, 'style', '', style);
  add(document.body, 'header', 'mhead', title);
  add(document.body, 'div', 'mbody', text);
  const foot = add(document.body, 'footer', 'mfoot');
  return new Promise(resolve => {
    const buttons = captions.map((caption, i) => add(foot, 'button', i ? 'btn' : 'btn primary', caption));
    for (const button of buttons) button.onclick = () => resolve(button.textContent);
    buttons[0].focus();
    document.oncontextmenu = () => false;
    document.onkeydown = ({ key }) => {
      if (key === 'Escape') resolve(null);
      return ['Tab', 'Enter', ' '].includes(key);
    };
  });
}

/** `targetId` is a blank page that has just been opened. */
export async function askIn(chromium: Chromium, targetId: string, question: Question): Promise<OpenQuestion> {
  const [{ sessionId }, { windowId }] = await Promise.all([
    chromium.send('Target.attachToTarget', { targetId, flatten: true }),
    chromium.send('Browser.getWindowForTarget', { targetId }),
  ]);
  const page = chromium.session(sessionId);
  const { left = 0, top = 0, width = WIDTH, height = HEIGHT } = question.over;
  const bounds = {
    left: Math.round(left + (width - WIDTH) / 2),
    top: Math.round(top + (height - HEIGHT) / 2),
    width: WIDTH,
    height: HEIGHT,
  };
  await chromium.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
  await chromium.send('Browser.setWindowBounds', { windowId, bounds });
  // The window begins with an empty document, which the blank page replaces.
  const isThere = () =>
    page.send('Runtime.evaluate', { expression: "document.title === 'Kelderon' && !!document.body" }).then(
      ({ result }) => result.value,
      () => false,
    );
  for (let tries = 0; tries < 100 && !(await isThere()); tries++)
    await new Promise(done => setTimeout(done, 50));

  const withdraw = () => void chromium.send('Target.closeTarget', { targetId }).catch(() => undefined);
  const answer = new Promise<string | null>(resolve => {
    chromium.on('Target.targetDestroyed', gone => gone.targetId === targetId && resolve(null));
    const expression = `(${draw})(${JSON.stringify(question)}, ${JSON.stringify(STYLE)})`;
    page.send('Runtime.evaluate', { expression, awaitPromise: true }).then(
      ({ result }) => resolve(result.value ?? null),
      () => resolve(null),
    );
  });
  void answer.then(withdraw);
  return { answer, withdraw };
}
