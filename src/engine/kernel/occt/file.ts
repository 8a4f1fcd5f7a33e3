/** Where the page fetches the kernel's WebAssembly. */
export { default as kernelFile } from 'replicad-opencascadejs/wasm?url';
