/*
 * Plays random edits into an editor state and into WrittenText side by side. Whatever read puts
 * together from noted changes must equal the state's own full text, for plain and for Windows line
 * breaks.
 */
import { EditorState, type Extension } from '@codemirror/state'
import { expect, it } from 'vitest'
import { randomOf } from '../../shared/editor/testing'
import { WrittenText } from './written-text'

it.each<[string, string, Extension]>([
  ['lines', 'один\nдва\nтри\n', []],
  ['lines of Windows', 'один\r\nдва\r\n\r\nтри', EditorState.lineSeparator.of('\r\n')],
])('%s are read as they stand, whatever was changed since', (_name, doc, extensions) => {
  for (let seed = 1; seed <= 300; seed++) {
    const random = randomOf(seed)
    let state = EditorState.create({ doc, extensions })
    const text = new WrittenText(doc)
    const place = () => Math.floor(random() * (state.doc.length + 1))
    for (let edit = 0; edit < 20; edit++) {
      const changes = Array.from({ length: 1 + Math.floor(random() * 3) }, () => {
        const [from = 0, to = 0] = [place(), place()].sort((a, b) => a - b)
        const insert = state.toText(['', 'ё', `a${state.lineBreak}b`][Math.floor(random() * 3)]!)
        // About seven in ten are pure insertions at the later place; the rest replace what lies
        // between both places, or delete it when the insert is empty.
        return { from: random() < 0.7 ? to : from, to, insert }
      }).sort((a, b) => a.from - b.from)
      const apart = changes.filter((each, at) => at === 0 || each.from > changes[at - 1]!.to)
      const { changes: done, state: next } = state.update({ changes: apart })
      text.note(done)
      state = next
      // Reading after roughly two edits in five lets several notes pile up first. The seed stands
      // in both arrays so that a failure shows which run to repeat.
      if (random() < 0.4) expect([seed, text.read(state)]).toEqual([seed, state.sliceDoc()])
    }
  }
})
