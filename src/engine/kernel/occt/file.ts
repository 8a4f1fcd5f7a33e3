/** Where the page fetches the kernel's WebAssembly; Node finds it in the package by itself. */
export { default as kernelFile } from 'replicad-opencascadejs/wasm?url';
