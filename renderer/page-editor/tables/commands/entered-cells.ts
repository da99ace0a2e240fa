import type { Command, Selection, Transaction } from 'prosemirror-state'
import { goToNextCell } from 'prosemirror-tables'

// Tab and Enter select what the cell holds that they lead into, so that one writes over it. The user has
// selected nothing by that.
const entered = new WeakSet<Selection>()

export function enterNextCell(direction: -1 | 1): Command {
  const enter = goToNextCell(direction)
  return (state, dispatch) => enter(state, dispatch && (tr => dispatch(asEntered(tr))))
}

export function asEntered(tr: Transaction): Transaction {
  entered.add(tr.selection)
  return tr
}

export function isEntered(selection: Selection): boolean {
  return entered.has(selection)
}
