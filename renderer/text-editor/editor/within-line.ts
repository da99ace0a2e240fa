import type { ViewUpdate } from '@codemirror/view'

// Whoever writes on in a line changes nothing around it: what marks the lines in view needs no
// new look at all of them for each letter.
export function isWithinLine(update: ViewUpdate): boolean {
  const { startState, state } = update
  return (
    update.docChanged &&
    !update.viewportMoved &&
    startState.doc.lines === state.doc.lines &&
    update.transactions.every(each => each.isUserEvent('input.type') || each.isUserEvent('delete'))
  )
}

// The changed lines, each as it was and as it is, up to where it was changed and as a whole.
export function someChangedLine(
  { changes, startState, state }: ViewUpdate,
  test: (line: string, before: string) => boolean,
): boolean {
  let isFound = false
  changes.iterChangedRanges((from, _to, newFrom) => {
    const old = startState.doc.lineAt(from)
    const next = state.doc.lineAt(newFrom)
    isFound ||=
      test(old.text, old.text.slice(0, from - old.from)) ||
      test(next.text, next.text.slice(0, newFrom - next.from))
  })
  return isFound
}
