/// <reference types="vite/client" />
declare module 'replicad-opencascadejs/wasm?url' {
  // The import yields the address of the wasm file, not its contents.
  const url: string;
  export default url;
}
