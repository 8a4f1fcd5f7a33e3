// The kernel's WebAssembly in the page. It is fetched and compiled as soon as this file is loaded.
import address from 'replicad-opencascadejs/wasm?url';

export const kernelCode = WebAssembly.compileStreaming(fetch(address));
// Whoever starts the kernel, a little later, tells of a failure.
kernelCode.catch(() => undefined);
