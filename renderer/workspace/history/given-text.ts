// A text that the user has put in the place of a page's, though he didn't write it himself.
// 'accepted': for the editor that shows the page it is one of his own steps, to be undone before those
// he made earlier. 'restored': no step leads back from it, as what that brings may stand there again.
// 'returned': he had left it for an older version, and the cache has his steps of then.
export type GivenText = 'accepted' | 'restored' | 'returned'

let given = { itemId: '', body: '', as: 'accepted' as GivenText }

export function giveText(itemId: string, body: string, as: GivenText): void {
  given = { itemId, body, as }
}

export function givenText(itemId: string | null | undefined, body: string): GivenText | null {
  return given.itemId === itemId && given.body === body ? given.as : null
}
