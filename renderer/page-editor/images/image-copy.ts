import { type EditorState, NodeSelection, Plugin } from 'prosemirror-state'
import { invoke } from '../../ui'

// A copied picture can be pasted into other programs too: beside the page's own copy the
// clipboard gets its pixels.
export function imageCopyPlugin(): Plugin {
  return new Plugin({
    props: {
      handleDOMEvents: {
        copy(view) {
          const url = copyableImageUrl(view.state)
          // The page's copy is written when this event is over, and would replace the pixels.
          if (url) setTimeout(() => copyPixels(url))
          return false
        },
      },
    },
  })
}

export function copyableImageUrl({ selection }: EditorState): string | null {
  if (!(selection instanceof NodeSelection) || selection.node.type.name !== 'image_figure') {
    return null
  }
  const { attachmentId, src, pendingToken } = selection.node.attrs
  const isStored = !pendingToken && attachmentId && src.startsWith('zelkora-attachment://')
  return isStored ? src : null
}

function copyPixels(url: string): void {
  invoke('attachments:copy-image', { url }).catch(error =>
    console.warn('attachments:copy-image failed', error),
  )
}
