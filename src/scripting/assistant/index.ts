// The assistant joins the window.
import { stillOpen } from '../../app/document/still-open';
import { provide } from '../../app/shell/actions';
import { screenOpen } from '../../app/shell/keys/keys';
import { user } from '../../app/shell/user';
import { A } from '../../app/state';
import { currentWorkspace } from '../../app/workspace/table';
import { toast } from '../../ui/messages';
import { stateObj } from '../automation';
import type { Place } from './conversation';
import { AssistantPanel } from './panel';
import { runInDesign } from './run';

declare module '../../app/state' {
  interface AppState {
    asst: AssistantPanel;
  }
}

function where(): Place {
  if (screenOpen()) return 'home';
  if (A.mode === 'sketch') return 'sketch';
  return currentWorkspace() === 'design' ? 'design' : 'other';
}

export function initAssistant(): void {
  const host = globalThis.kelderonHost;
  A.asst = new AssistantPanel({
    host,
    where,
    toast,
    user: () => user().name,
    state: stateObj,
    // At the home screen it is for whichever design comes next.
    stillOpen: () => (where() === 'home' ? () => true : stillOpen()),
    run: runInDesign,
  });
  provide({ assistant: () => A.asst.toggle(), placeChanged: () => A.asst.refresh() });
}
