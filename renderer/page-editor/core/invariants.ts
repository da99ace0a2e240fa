import { Plugin } from 'prosemirror-state'
import { appendInvariantNormalization, leaveFold } from './document-rules'

// Part of the same step as the change that made it necessary.
export function invariantsPlugin(): Plugin {
  return new Plugin({
    appendTransaction(transactions, _before, state) {
      const isChanged = transactions.some(tr => tr.docChanged)
      const ended = isChanged ? appendInvariantNormalization(state.tr) : null
      return leaveFold(ended ?? state.tr) ?? ended
    },
  })
}
