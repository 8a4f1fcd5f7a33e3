// A page for tests of the host: it answers automation calls with their own payload, and shows file dialogs.
import '../src/ui/look/tokens.css';
import '../src/ui/look/components.css';
import '../src/ui/look/containers.css';
import { bindFileDialogs } from '../src/ui/filedialog';

const host = kelderonHost!;
const seen = { sizes: [] as object[] };
Object.assign(window, { seen });
host.onApiCall(({ id, kind, payload }) => host.apiReply({ id, result: { kind, payload } }));
host.onResize(size => seen.sizes.push(size));
bindFileDialogs(host);
