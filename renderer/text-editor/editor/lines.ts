import { Text } from '@codemirror/state'

// For what is written into an editor. It would split a mere string at the line breaks of its own
// text only, which are others in a file from Windows.
export function linesOf(text: string): Text {
  return Text.of(text.split(/\r\n?|\n/))
}
