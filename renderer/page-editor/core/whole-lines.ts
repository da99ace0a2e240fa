import type { ResolvedPos } from 'prosemirror-model'
import { type Command, type EditorState, Selection, SelectionRange } from 'prosemirror-state'

// Home and Shift+Down, or a mouse, select lines up to the beginning of the next one. That one isn't meant,
// whatever is done with them.

export function endsAtNextLine({ $from, $to, empty }: Selection): boolean {
  return !empty && $from.parentOffset === 0 && $to.parentOffset === 0 && $to.parent.isTextblock
}

// For whatever acts on lines: its selection ends where those end that are meant. `tr` begins with what is
// selected, which so stays for the next press.
export function forLines(state: EditorState): EditorState {
  const { selection } = state
  const $to = endOfLines(selection)
  if ($to === selection.$to) return state
  const ranges = [new SelectionRange(selection.$from, $to)]
  return withSelection(state, Object.create(selection, { ranges: { value: ranges } }))
}

export function withSelection(state: EditorState, selection: Selection): EditorState {
  return Object.create(state, { selection: { value: selection }, tr: { get: () => state.tr } })
}

export function onLines(command: Command): Command {
  return (state, dispatch, view) => command(forLines(state), dispatch, view)
}

// Behind the last one that is meant, be it a line or a picture.
export function endOfLines({ $from, $to }: Pick<Selection, '$from' | '$to'>): ResolvedPos {
  const before = beforeNextLine($from, $to)
  if (before === $to.pos) return $to
  return $from.max(Selection.findFrom($to.doc.resolve(before), -1)?.$to ?? $from)
}

// In front of the block that begins with it, if it begins one that the selection doesn't.
export function beforeNextLine($from: ResolvedPos, $to: ResolvedPos): number {
  const block = $from.sharedDepth($to.pos) + 1
  let before = $to.pos
  for (let { depth } = $to; depth >= block && before === $to.start(depth); depth--) {
    before = $to.before(depth)
  }
  return before
}
