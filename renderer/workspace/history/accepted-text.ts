// A text that the user has put in the place of a page's, though he didn't write it himself: for the
// editor that shows the page it is one of his own steps, to be undone before those he made earlier.
let accepted = { itemId: '', body: '' }

export function acceptText(itemId: string, body: string): void {
  accepted = { itemId, body }
}

export function isAcceptedText(itemId: string | null | undefined, body: string): boolean {
  return accepted.itemId === itemId && accepted.body === body
}
