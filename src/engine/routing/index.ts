// Wires, cables and conduits: their sizes, their fill and their way. Millimetres.
export * from './spine';
export * from './tables';
