/**
 * Keeps what was drawn for each record while its `inputs` stay the same. A drag step moves one record
 * of thousands, and records change in place, so they cannot be told apart by identity alone.
 */
export function remembered<Drawn>() {
  const known = new WeakMap<object, { inputs: unknown[]; drawn: Drawn }>();
  return (record: object, inputs: unknown[], draw: () => Drawn): Drawn => {
    const old = known.get(record);
    if (old?.inputs.every((input, i) => input === inputs[i])) return old.drawn;
    const drawn = draw();
    known.set(record, { inputs, drawn });
    return drawn;
  };
}
