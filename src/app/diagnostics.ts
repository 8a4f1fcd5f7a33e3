// `__T`, for tools and for people at the browser's console. An editor adds its members as it loads.
export const diagnostics: Record<string, unknown> = {};

export const addDiagnostics = (members: object): void => void Object.assign(diagnostics, members);
