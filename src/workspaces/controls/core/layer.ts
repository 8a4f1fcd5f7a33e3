export const svgElement = <K extends keyof SVGElementTagNameMap>(name: K) =>
  document.createElementNS('http://www.w3.org/2000/svg', name);

/** A drawing in pieces, of which only the changed ones are parsed and laid out again. */
export class Layer {
  readonly group = svgElement('g');
  private shown: string[] = [];

  /** The drawing functions escape every text of the project. */
  draw(markup: string | string[]): void {
    const { group, shown } = this;
    const pieces = [markup].flat();
    while (group.childElementCount > pieces.length) group.lastElementChild!.remove();
    while (group.childElementCount < pieces.length) group.append(svgElement('g'));
    pieces.forEach((piece, i) => {
      if (piece !== shown[i]) group.children[i].innerHTML = piece;
    });
    this.shown = pieces;
  }
}
