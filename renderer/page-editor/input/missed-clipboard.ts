import { Plugin } from 'prosemirror-state'

const EVENTS = ['copy', 'cut', 'paste'] as const

// Of a page that begins and ends with a picture Chrome keeps no selection as a whole, and tells
// only the window what is copied, cut or pasted there.
export function missedClipboardPlugin(): Plugin {
  return new Plugin({
    view(view) {
      const { ownerDocument } = view.dom
      const pass = (event: ClipboardEvent) => {
        const isMissed = event.target === ownerDocument.body && !event.defaultPrevented
        if (isMissed && view.hasFocus()) view.dispatchEvent(event)
      }
      for (const name of EVENTS) ownerDocument.addEventListener(name, pass)
      return {
        destroy() {
          for (const name of EVENTS) ownerDocument.removeEventListener(name, pass)
        },
      }
    },
  })
}
