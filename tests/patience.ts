/** How long a test waits for what must come, in ms. Only a broken program reaches it, however busy the machine is. */
export const PATIENCE = 300_000;
