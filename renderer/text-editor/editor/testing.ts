import { EditorState, type Extension } from '@codemirror/state'
import { EditorView } from '@codemirror/view'

// Code editors in a document without layout.

export function viewOf(state: EditorState | { doc: string; extensions?: Extension }): EditorView {
  Range.prototype.getClientRects = () => [] as unknown as DOMRectList
  const view = new EditorView({
    parent: document.body,
    state: state instanceof EditorState ? state : EditorState.create(state),
  })
  return view
}

const modifiers = { Mod: 'ctrlKey', Shift: 'shiftKey', Alt: 'altKey' } as const

// "Mod+Shift+L", pressed on an element. Answers whether somebody took the key.
export function press(element: Element, keys: string): boolean {
  const parts = keys.split('+')
  const key = parts.pop() ?? ''
  const isLetter = key.length === 1
  const event = new KeyboardEvent('keydown', {
    key: isLetter ? key.toLowerCase() : key,
    code: isLetter ? `Key${key}` : key,
    keyCode: isLetter ? key.charCodeAt(0) : 0,
    bubbles: true,
    cancelable: true,
    ...Object.fromEntries(parts.map(part => [modifiers[part as keyof typeof modifiers], true])),
  })
  element.dispatchEvent(event)
  return event.defaultPrevented
}
