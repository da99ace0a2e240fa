// Whether anything of it can be seen at that point of the window. A page behind the board keeps its
// box: whoever looks for the place under the pointer asks this, and measures nothing. What floats
// over a place, as a toast does, takes nothing away from it.
export function isInSightAt(element: Element, x: number, y: number): boolean {
  return document.elementsFromPoint(x, y).some(drawn => element.contains(drawn))
}
