import { EditorSelection, SelectionRange } from '@codemirror/state'
import { MatchDecorator } from '@codemirror/view'

// Where the selected text itself is replaced, the library makes a selection that ends before it
// begins. It shows as all of the new text, which the next letter overwrites, and pasting fails.
const { map } = SelectionRange.prototype
SelectionRange.prototype.map = function (changes, assoc) {
  const mapped = map.call(this, changes, assoc)
  return mapped.from > mapped.to ? EditorSelection.cursor(mapped.to) : mapped
}

// After a change above what is in view, the signs for invisible letters would stay at the old
// places, and cover other letters.
const { updateDeco } = MatchDecorator.prototype
MatchDecorator.prototype.updateDeco = function (update, signs) {
  const updated = updateDeco.call(this, update, signs)
  return updated === signs ? signs.map(update.changes) : updated
}
