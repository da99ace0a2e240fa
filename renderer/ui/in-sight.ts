// Whether anything of it can be seen at that point of the window. A page behind the board keeps its
// box: whoever looks for the place under the pointer asks this, and measures nothing. What floats
// over a place, as a menu does, takes nothing away from it. A dialog does.
export function isInSightAt(element: Element, x: number, y: number): boolean {
  const drawn = document.elementsFromPoint(x, y)
  const backdrop = drawn.findIndex(each => each.matches('.backdrop'))
  const inFront = backdrop < 0 ? drawn : drawn.slice(0, backdrop)
  return inFront.some(each => element.contains(each))
}
