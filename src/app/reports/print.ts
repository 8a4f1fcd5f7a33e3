// Printing. A print preview stops every timer of the page that asked for it (a simulator, a controller link,
// a lock's heartbeat), so the page is handed to a window without an opener, which has an event loop of its own.
import { toast } from '../../ui/messages';

const PATIENCE_MS = 20_000;

/** `page` is a whole HTML document. No script in it runs. */
export function printHTML(page: string): void {
  const id = crypto.randomUUID();
  const channel = new BroadcastChannel(`print-${id}`);
  const end = (failure?: string) => {
    channel.close();
    if (failure) toast(`Could not print: ${failure}`, 'err');
  };
  const patience = setTimeout(() => end('the print window did not open'), PATIENCE_MS);
  channel.onmessage = ({ data }: MessageEvent<{ ready?: true; failed?: string }>) => {
    clearTimeout(patience);
    if (data.ready) channel.postMessage(page);
    else end(data.failed);
  };
  open(`/print.html#${id}`, '_blank', 'popup,noopener,width=1100,height=800');
}
