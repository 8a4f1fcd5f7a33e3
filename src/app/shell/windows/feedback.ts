// Notes for the people who build the program. They are kept here and copied; nothing is sent.
import { html } from 'lit-html';
import { APP_VERSION } from '../../../base/version';
import { closeModal, modal, toast } from '../../../ui/messages';
import { addCommands } from '../../commands/table';
import { readStore, writeStore } from '../store';
import { currentWorkspace } from '../../workspace/table';

function feedbackModal(): void {
  modal(
    'Send Feedback',
    html`
      <div class="mbody">
        <p>
          Write what went wrong or what you'd like. It's saved with the date and Kelderon version so you can paste
          it to whoever is building Kelderon.
        </p>
        <textarea id="feedback" class="memo" placeholder="What happened? What did you expect?"></textarea>
      </div>
      <footer class="mfoot"><button class="btn primary" @click=${keep}>Save and Copy</button></footer>`,
    'form',
  );
  document.getElementById('feedback')!.focus();
}

async function keep() {
  const text = (document.getElementById('feedback') as HTMLTextAreaElement).value.trim();
  if (!text) return toast('Write something first');
  const entry = `[${new Date().toLocaleString()}] Kelderon ${APP_VERSION} (${currentWorkspace()}): ${text}`;
  writeStore('feedback', JSON.stringify([...stored(), entry].slice(-50)));
  const copied = await navigator.clipboard.writeText(entry).then(
    () => true,
    () => false,
  );
  toast(copied ? 'Feedback saved and copied to the clipboard' : 'Feedback saved');
  closeModal();
}

function stored(): string[] {
  try {
    const list = JSON.parse(readStore('feedback') ?? '[]');
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

addCommands({ feedback: { name: 'Send Feedback', icon: 'bom', run: feedbackModal } });
