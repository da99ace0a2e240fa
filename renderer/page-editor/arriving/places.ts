import type { Node, Slice } from 'prosemirror-model'
import { Plugin, PluginKey } from 'prosemirror-state'
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view'
import { translateCached } from '../../ui'

// A file takes its time on the way into the store, and the user writes on. Its place in the
// page moves with the text around it.

export interface Place {
  from: number
  to: number
}

interface AwaitedPlace extends Place {
  id: symbol
  // What it would replace.
  content: Slice
  // The file that is on its way already.
  filename?: string
}

type Change = { keep: AwaitedPlace } | { forget: symbol }

const key = new PluginKey<readonly AwaitedPlace[]>('awaited-places')

export function awaitedPlacesPlugin(): Plugin<readonly AwaitedPlace[]> {
  return new Plugin<readonly AwaitedPlace[]>({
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
    props: {
      decorations(state) {
        const arriving = key.getState(state)?.filter(({ filename }) => filename) ?? []
        if (arriving.length === 0) return null
        const signs = arriving.map(({ to, filename = '' }) =>
          Decoration.widget(to, () => arrivalSign(filename), { side: 1, key: filename }),
        )
        return DecorationSet.create(state.doc, signs)
      },
    },
  })
}

// A page as it stood when its editor was closed, and where in it something is awaited.
export interface LeftPlace extends Place {
  doc: Node
}

export interface KeptPlace {
  // Null: the page was closed.
  take(): Place | null
  whenLeft(): LeftPlace
}

export function keepPlace(
  view: EditorView,
  from: number,
  to: number,
  filename?: string,
): KeptPlace {
  const id = Symbol('place')
  // A closed editor still knows its last state.
  const find = () => key.getState(view.state)?.find(each => each.id === id)
  const whenLeft = () => ({ from, to, ...find(), doc: view.state.doc })
  if (view.isDestroyed) return { take: () => null, whenLeft }
  const content = view.state.doc.slice(from, to)
  view.dispatch(view.state.tr.setMeta(key, { keep: { id, from, to, content, filename } }))
  function take(): Place | null {
    if (view.isDestroyed) return null
    const { state } = view
    const place = find()
    view.dispatch(state.tr.setMeta(key, { forget: id }))
    // The whole text was replaced from outside.
    if (!place) return { from: state.selection.to, to: state.selection.to }
    const isUntouched = state.doc.slice(place.from, place.to).eq(place.content)
    return isUntouched ? place : { from: place.to, to: place.to }
  }
  return { take, whenLeft }
}

// Shows only when the file takes a while.
function arrivalSign(filename: string): HTMLElement {
  const sign = document.createElement('span')
  sign.className = 'note-file-arriving'
  sign.textContent = `${filename} · ${translateCached('fileChip.reading')}`
  return sign
}
