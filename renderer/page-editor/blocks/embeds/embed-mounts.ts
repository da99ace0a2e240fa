import type { EditorView } from 'prosemirror-view'
import { create } from 'zustand'

// Where pages want diagrams and other pages drawn. The components of the page draw them there, so that they have
// its language and theme.
export interface EmbedMount {
  place: HTMLElement
  view: EditorView
  kind: 'diagram' | 'page'
  itemId: string
}

interface EmbedMountsStore {
  mounts: readonly EmbedMount[]
}

export const useEmbedMounts = create<EmbedMountsStore>(() => ({ mounts: [] }))

export function setEmbedMount(mount: EmbedMount): void {
  useEmbedMounts.setState(({ mounts }) => {
    const isNew = !mounts.some(({ place }) => place === mount.place)
    if (isNew) return { mounts: [...mounts, mount] }
    return { mounts: mounts.map(each => (each.place === mount.place ? mount : each)) }
  })
}

export function removeEmbedMount(place: HTMLElement): void {
  useEmbedMounts.setState(({ mounts }) => ({
    mounts: mounts.filter(mount => mount.place !== place),
  }))
}
