import type { ChangeDesc, EditorState } from '@codemirror/state'

// Putting the lines of a long text together takes longer than drawing several letters, and a page
// that is being written is saved every few seconds. What is as it was the last time is therefore
// taken from the text of that time.
export class WrittenText {
  private text = ''
  // Letters of it that haven't changed, at both ends.
  private start = 0
  private end = 0

  constructor(text: string) {
    this.begin(text)
  }

  // The editor holds this text now.
  begin(text: string): void {
    // The editor counts every line break as one letter.
    const isCountedAlike = !text.includes('\r')
    this.text = text
    this.start = isCountedAlike ? text.length : 0
    this.end = this.start
  }

  // To be told of every change.
  note(changes: ChangeDesc): void {
    changes.iterChangedRanges((from, to) => {
      this.start = Math.min(this.start, from)
      this.end = Math.min(this.end, changes.length - to)
    })
  }

  read(state: EditorState): string {
    const { text, start, end } = this
    if (start + end > text.length) return text
    const changed = state.sliceDoc(start, state.doc.length - end)
    this.begin(text.slice(0, start) + changed + text.slice(text.length - end))
    return this.text
  }
}
