import { Compartment, type Extension } from '@codemirror/state'
import { type EditorView, ViewPlugin } from '@codemirror/view'

// An extension whose code comes when an editor first needs it. Until then the editor does
// without it.
export function lazyExtension(load: () => Promise<Extension>): () => Extension {
  let loaded: Extension | null = null
  return () => {
    if (loaded) return loaded
    const place = new Compartment()
    const loader = ViewPlugin.define((view: EditorView) => {
      let isGone = false
      void load().then(
        extension => {
          loaded = extension
          if (!isGone) view.dispatch({ effects: place.reconfigure(extension) })
        },
        error => console.error('A part of the code editor could not be loaded:', error),
      )
      return {
        destroy() {
          isGone = true
        },
      }
    })
    return [place.of([]), loader]
  }
}
