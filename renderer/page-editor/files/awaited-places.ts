import type { Slice } from 'prosemirror-model'
import { Plugin, PluginKey } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'

// A file takes its time on the way into the store, and the user writes on. Its place in the
// page moves with the text around it.

interface Place {
  id: symbol
  from: number
  to: number
  // What it would replace.
  content: Slice
}

type Change = { keep: Place } | { forget: symbol }

const key = new PluginKey<readonly Place[]>('awaited-places')

export function awaitedPlacesPlugin(): Plugin<readonly Place[]> {
  return new Plugin<readonly Place[]>({
    key,
    state: {
      init: () => [],
      apply(tr, places) {
        const change: Change | undefined = tr.getMeta(key)
        if (change && 'keep' in change) return [...places, change.keep]
        const left = change ? places.filter(({ id }) => id !== change.forget) : places
        if (!tr.docChanged || left.length === 0) return left
        return left.map(place => ({
          ...place,
          from: tr.mapping.map(place.from, 1),
          to: Math.max(tr.mapping.map(place.from, 1), tr.mapping.map(place.to, -1)),
        }))
      },
    },
  })
}

// Answers how to take the place when the file is there. Null: the page was closed.
export function keepPlace(
  view: EditorView,
  from: number,
  to: number,
): () => { from: number; to: number } | null {
  const id = Symbol('place')
  const content = view.state.doc.slice(from, to)
  view.dispatch(view.state.tr.setMeta(key, { keep: { id, from, to, content } }))
  return () => {
    if (view.isDestroyed) return null
    const { state } = view
    const place = key.getState(state)?.find(each => each.id === id)
    view.dispatch(state.tr.setMeta(key, { forget: id }))
    // The whole text was replaced from outside.
    if (!place) return { from: state.selection.to, to: state.selection.to }
    const isUntouched = state.doc.slice(place.from, place.to).eq(place.content)
    return isUntouched ? place : { from: place.to, to: place.to }
  }
}
