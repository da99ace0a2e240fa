import { Plugin } from 'prosemirror-state'
import { appendInvariantNormalization } from './document-rules'

// Part of the same step as the change that made it necessary.
export function invariantsPlugin(): Plugin {
  return new Plugin({
    appendTransaction(transactions, _before, state) {
      if (!transactions.some(tr => tr.docChanged)) return null
      return appendInvariantNormalization(state.tr)
    },
  })
}
