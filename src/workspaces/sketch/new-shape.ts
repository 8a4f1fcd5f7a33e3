/** What a tool has collected for a shape that is not there yet. It is thrown away whole. */
export class NewShape {
  /** Sizes that the user has typed, by the field beside the shape; the others are the pointer's. */
  readonly typed: ({ value: number; text: string } | undefined)[] = [];
}
