// What the page may load and run. Every file of it comes from its own address.
const POLICY: Record<string, string[]> = {
  'default-src': ["'self'"],
  // The kernel is WebAssembly whose bindings are made from text, and so are the user's own scripts.
  // Markup can still run nothing: there are no inline scripts and no scripts from elsewhere.
  'script-src': ["'self'", "'wasm-unsafe-eval'", "'unsafe-eval'"],
  'style-src': ["'self'", "'unsafe-inline'"],
  'img-src': ["'self'", 'data:', 'blob:'],
  'media-src': ["'self'", 'data:', 'blob:'],
  'font-src': ["'self'", 'data:'],
  'connect-src': ["'self'", 'data:', 'blob:'],
  'worker-src': ["'self'", 'blob:'],
  'object-src': ["'none'"],
  'base-uri': ["'none'"],
  'form-action': ["'none'"],
  'frame-ancestors': ["'self'"],
};

export const HEADERS = {
  'content-security-policy': Object.entries(POLICY)
    .map(([what, from]) => `${what} ${from.join(' ')}`)
    .join('; '),
  // Together they allow shared memory between the page and its workers.
  'cross-origin-opener-policy': 'same-origin',
  'cross-origin-embedder-policy': 'require-corp',
  'cross-origin-resource-policy': 'same-origin',
  'x-content-type-options': 'nosniff',
};
